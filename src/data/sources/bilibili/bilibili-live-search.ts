import * as v from 'valibot';
import { t } from '../../../i18n/texts';
import { LiveRoom, type LiveRoomFilter, LiveSearchResult } from '../../models/live-room';
import { BilibiliApiException } from '../source-api-exception';
import type { BilibiliApi } from './bilibili-api';
import { count } from './bilibili-fields';
import { UNNUMBERED_FAILURE } from './bilibili-request';

const PAGE_SIZE = 20;

const schema = v.object({
  numResults: count,
  result: v.nullish(v.array(v.looseObject({ is_live: count, room_id: count })), []),
});

export async function searchLiveRooms(
  api: BilibiliApi,
  keyword: string,
  filter: LiveRoomFilter,
  page: number,
): Promise<LiveSearchResult> {
  const search = (type: string) =>
    api.getSigned(schema, '/x/web-interface/wbi/search/type', {
      search_type: type,
      keyword,
      page,
      page_size: PAGE_SIZE,
    });
  const toResult = (rooms: LiveRoom[], totalCount: number) =>
    new LiveSearchResult({ rooms, totalCount, page, hasMore: page * PAGE_SIZE < totalCount });

  const searchBroadcasting = async () => {
    const { result, numResults } = await search('live_room');
    return toResult(readRooms(result, LiveRoom.fromLiveRoomSearch), numResults);
  };
  // The search for rooms knows only those that broadcast. The others are found by their hosts.
  const searchQuiet = async () => {
    const { result, numResults } = await search('bili_user');
    const quiet = result.filter((user) => user.is_live !== 1 && user.room_id !== 0);
    return toResult(readRooms(quiet, LiveRoom.fromBiliUserSearch), numResults);
  };

  switch (filter) {
    case 'online':
      return searchBroadcasting();
    case 'offline':
      return searchQuiet();
    case 'all': {
      const [broadcasting, quiet] = await Promise.all([searchBroadcasting(), searchQuiet()]);
      return broadcasting.merge(quiet);
    }
  }
}

function readRooms(entries: readonly unknown[], read: (entry: unknown) => LiveRoom): LiveRoom[] {
  try {
    return entries.map(read);
  } catch {
    throw new BilibiliApiException(UNNUMBERED_FAILURE, t.error.dataFormatError);
  }
}
