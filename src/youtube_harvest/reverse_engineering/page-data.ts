import { UnexpectedAnswerException } from '../exceptions/harvest-exception';

/** Reads what a page of the site assigns to a variable, such as `var ytInitialData = {…};`, without running it. */
export function readPageData(html: string, variable: string): unknown {
  const assignment = new RegExp(`\\b${variable}\\s*=\\s*(?=\\{)`).exec(html);
  if (!assignment) throw new UnexpectedAnswerException(variable);
  const start = assignment.index + assignment[0].length;
  try {
    return JSON.parse(html.slice(start, endOfObject(html, start)));
  } catch {
    throw new UnexpectedAnswerException(variable);
  }
}

/** The position after the brace that closes the one at `start`. Braces in texts don't count. */
function endOfObject(source: string, start: number): number {
  const textOrBrace = /"[^"\\]*(?:\\.[^"\\]*)*"|[{}]/g;
  textOrBrace.lastIndex = start;
  let depth = 0;
  for (let match = textOrBrace.exec(source); match; match = textOrBrace.exec(source)) {
    if (match[0] === '{') depth += 1;
    if (match[0] === '}') depth -= 1;
    if (depth === 0) return textOrBrace.lastIndex;
  }
  return source.length;
}
