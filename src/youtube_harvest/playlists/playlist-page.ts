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

/** How many videos the first page says that there are, as in "1,234 videos"; null when it doesn't. */
export function readVideoCount(firstPage: unknown): number | null {
  const summary = findRenderer(at(firstPage, 'sidebar'), 'playlistSidebarPrimaryInfoRenderer');
  const header = at(firstPage, 'header');
  const texts = [
    ...listAt(summary, 'stats').map((text) => textAt(text)),
    textAt(header, 'playlistHeaderRenderer', 'numVideosText'),
    ...readMetadataParts(at(header, 'pageHeaderRenderer', 'content', 'pageHeaderViewModel')).map((part) =>
      textAt(part, 'text'),
    ),
  ];
  // Views may be counted in the same text.
  return parseCount(/\d[\d,]* videos?\b/.exec(texts.join('\n'))?.[0] ?? null);
}
