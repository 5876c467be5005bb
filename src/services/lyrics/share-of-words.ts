/** How much of the found name stands in the wanted one, from 0 to 1. */
export function shareOfWords(found: string, wanted: string): number {
  const [words, wantedWords] = [wordsOf(found), new Set(wordsOf(wanted))];
  return words.filter((word) => wantedWords.has(word)).length / Math.max(1, words.length);
}

/** Each Chinese character is one: traditional names differ from simplified ones in some of them only. */
function wordsOf(name: string): string[] {
  const spaced = name.toLowerCase().replaceAll(/\p{Script=Han}/gu, ' $& ');
  return spaced.split(/[^\p{L}\p{N}]+/u).filter(Boolean);
}
