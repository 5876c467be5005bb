import * as v from 'valibot';
import { Logger } from '../../core/logging/logger';

const log = new Logger('SourceAnswer');

/** What the schema asks for of a service's answer. Where the answer has another form, logs the place and fails. */
export function checkAnswer<S extends v.GenericSchema>(
  schema: S,
  answer: unknown,
  failure: () => Error,
): v.InferOutput<S> {
  const result = v.safeParse(schema, answer);
  if (result.success) return result.output;
  const [issue] = result.issues;
  log.warning(`Expected ${issue.expected ?? issue.type} at "${v.getDotPath(issue) ?? ''}"`);
  throw failure();
}
