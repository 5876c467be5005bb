import { expect, it } from 'vitest';
import { continuationItem } from '../../../stand-in/youtube/youtube-api';
import { scriptedHarvest } from '../../../testing/scripted-harvest';

const lockup = {
  lockupViewModel: {
    contentId: 'qor-song-01',
    contentType: 'LOCKUP_CONTENT_TYPE_VIDEO',
    metadata: { lockupMetadataViewModel: { title: { content: 'Paper Lanterns' } } },
  },
};
it.each([
  ['comes', [lockup], true],
  ['comes empty', [], false],
  ['announces another one in an unknown form', [lockup, { continuationNoticeViewModel: {} }], false],
])('knows whether a playlist is whole when its announced page %s', async (_, continuationItems, isWhole) => {
  const content = { playlistVideoListRenderer: { contents: [lockup, continuationItem('next')] } };
  const answers = [
    {
      metadata: { playlistMetadataRenderer: { title: 'Evening' } },
      contents: { twoColumnBrowseResultsRenderer: { tabs: [{ tabRenderer: { content } }] } },
    },
    { onResponseReceivedActions: [{ appendContinuationItemsAction: { continuationItems } }] },
  ];
  expect(await scriptedHarvest(() => answers.shift() ?? {}).playlists.get('PL1')).toMatchObject({ isWhole });
});
