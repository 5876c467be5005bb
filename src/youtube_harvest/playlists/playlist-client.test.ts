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
const facts = ['Playlist', '1,025 videos', '98,765 views'].map((content) => ({ text: { content } }));
const metadata = { contentMetadataViewModel: { metadataRows: [{ metadataParts: facts }] } };

/** Whoever does not know how long a playlist is takes what the site hides for deleted. */
it.each([
  [
    'beside the list',
    {
      sidebar: [
        { playlistSidebarPrimaryInfoRenderer: { stats: [{ runs: [{ text: '1,025' }, { text: ' videos' }] }] } },
      ],
    },
  ],
  ['above it', { header: { playlistHeaderRenderer: { numVideosText: { simpleText: '1,025 videos' } } } }],
  [
    'above it, in the newer form',
    { header: { pageHeaderRenderer: { content: { pageHeaderViewModel: { metadata } } } } },
  ],
])('reads the length of a playlist %s', async (_, surroundings) => {
  const list = { sectionListRenderer: { contents: [{ itemSectionRenderer: { contents: [lockup] } }] } };
  const answer = {
    ...surroundings,
    metadata: { playlistMetadataRenderer: { title: 'Evening' } },
    contents: { twoColumnBrowseResultsRenderer: { tabs: [{ tabRenderer: { content: list } }] } },
  };
  const { videoCount, videos } = await scriptedHarvest(() => answer).playlists.get('PL1');
  expect([videoCount, videos.map(({ title }) => title)]).toEqual([1025, ['Paper Lanterns']]);
});

it.each([
  [[lockup], false],
  [[], true],
])('tells whether the announced page of a playlist came empty (%#)', async (continuationItems, isCutShort) => {
  const content = { playlistVideoListRenderer: { contents: [lockup, continuationItem('next')] } };
  const answers = [
    {
      metadata: { playlistMetadataRenderer: { title: 'Evening' } },
      contents: { twoColumnBrowseResultsRenderer: { tabs: [{ tabRenderer: { content } }] } },
    },
    { onResponseReceivedActions: [{ appendContinuationItemsAction: { continuationItems } }] },
  ];
  const playlist = await scriptedHarvest(() => answers.shift() ?? {}).playlists.get('PL1');
  expect(playlist).toMatchObject({ videoCount: null, isCutShort });
});
