import { at, findRenderer, listAt, readMetadataParts, textAt } from '../common/answer-reader';
import { parseCount } from '../common/parse-count';

/** What a page of a playlist lists, be it the first or a later one. */
export function readPlaylistItems(answer: unknown): readonly unknown[] {
  const appended = listAt(answer, 'onResponseReceivedActions', 0, 'appendContinuationItemsAction', 'continuationItems');
  if (appended.length > 0) return appended;
  const tab = at(answer, 'contents', 'twoColumnBrowseResultsRenderer', 'tabs', 0, 'tabRenderer', 'content');
  const list = findRenderer(tab, 'playlistVideoListRenderer') ?? findRenderer(tab, 'itemSectionRenderer');
  return listAt(list, 'contents');
}

/** Whose playlist it is. The site tells so beside the list or above it; its own lists are nobody's. */
export function readOwner(firstPage: unknown): { author: string | null; channelId: string | null } {
  const owner = findRenderer(at(firstPage, 'sidebar'), 'videoOwnerRenderer');
  const byline = at(firstPage, 'header', 'playlistHeaderRenderer', 'ownerText');
  const stack = findRenderer(headerParts(firstPage), 'avatarStackViewModel');
  return {
    author: textAt(owner, 'title') ?? textAt(byline) ?? textAt(stack, 'text')?.replace(/^by /, '') ?? null,
    channelId: textAt(findRenderer(owner ?? byline ?? stack, 'browseEndpoint'), 'browseId'),
  };
}

/** How many videos the first page says that there are, as in "1,234 videos"; null when it doesn't. */
export function readVideoCount(firstPage: unknown): number | null {
  const summary = findRenderer(at(firstPage, 'sidebar'), 'playlistSidebarPrimaryInfoRenderer');
  const texts = [
    ...listAt(summary, 'stats').map((text) => textAt(text)),
    textAt(firstPage, 'header', 'playlistHeaderRenderer', 'numVideosText'),
    ...headerParts(firstPage).map((part) => textAt(part, 'text')),
  ];
  // Views may be counted in the same text.
  return parseCount(/\d[\d,]* videos?\b/.exec(texts.join('\n'))?.[0] ?? null);
}

function headerParts(firstPage: unknown): unknown[] {
  return readMetadataParts(at(firstPage, 'header', 'pageHeaderRenderer', 'content', 'pageHeaderViewModel'));
}
