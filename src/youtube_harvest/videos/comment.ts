import { at, listAt, textAt } from '../common/answer-reader';
import { parseCount } from '../common/parse-count';

export interface Comment {
  readonly content: string;
  readonly author: string;
  readonly authorAvatarUrl: string | null;
  readonly likeCount: number;
}

/** The response contains the comments in order, separate from the list that lays them out. */
export function readComments(answer: unknown): Comment[] {
  return listAt(answer, 'frameworkUpdates', 'entityBatchUpdate', 'mutations').flatMap((mutation) => {
    const comment = at(mutation, 'payload', 'commentEntityPayload');
    const content = textAt(comment, 'properties', 'content', 'content');
    if (content === null) return [];
    return {
      content,
      author: textAt(comment, 'author', 'displayName') ?? '',
      authorAvatarUrl: textAt(comment, 'author', 'avatarThumbnailUrl'),
      likeCount: parseCount(textAt(comment, 'toolbar', 'likeCountNotliked')) ?? 0,
    };
  });
}
