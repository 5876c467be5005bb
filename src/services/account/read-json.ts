import * as v from 'valibot';
import { WordedError } from '../../core/errors/worded-error';
import { checkAnswer } from '../../data/sources/check-answer';
import { t } from '../../i18n/texts';

/** A text that is no JSON, or JSON of another form than was expected. */
export class UnexpectedAnswerError extends WordedError {
  override readonly name = 'UnexpectedAnswerError';

  constructor() {
    super(t.error.dataFormatError);
  }
}

/** What the schema asks for of an answer. Its failure never quotes the answer, which may hold credentials. */
export function readJson<S extends v.GenericSchema>(schema: S, { body }: { body: string }): v.InferOutput<S> {
  const failure = () => new UnexpectedAnswerError();
  return checkAnswer(schema, checkAnswer(v.pipe(v.string(), v.parseJson()), body, failure), failure);
}
