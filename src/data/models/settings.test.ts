import { describe, expect, it } from 'vitest';
import { Settings, SourceSettingsEntry } from './settings';

describe('the order of stream types', () => {
  it('is the service’s own until one is chosen, and reading it stores nothing', () => {
    const settings = new Settings();

    expect(settings.streamPriorityFor('bilibili')).toEqual(['audioOnly', 'muxed']);
    expect(settings.streamPriorityFor('youtube')).toEqual(['audioOnly', 'muxed', 'hls']);
    expect(settings.streamPriorityFor('netease')).toEqual(['audioOnly']);
    expect(settings.streamPriorityFor('another')).toEqual(['audioOnly', 'muxed']);
    expect(settings.sourceSettings).toEqual([]);
  });

  it.each([
    ['hls,hls,picture', ['hls']],
    [' muxed , audioOnly', ['muxed', 'audioOnly']],
    ['', ['audioOnly', 'muxed', 'hls']],
    ['picture', ['audioOnly', 'muxed', 'hls']],
  ])('is read from "%s" without what is unknown or repeated', (streamPriority, expected) => {
    const settings = new Settings({
      sourceSettings: [new SourceSettingsEntry({ sourceId: 'youtube', streamPriority })],
    });

    expect(settings.streamPriorityFor('youtube')).toEqual(expected);
  });
});

describe('a change for one service', () => {
  it('keeps the login choice of a service that had no entry yet', () => {
    const settings = new Settings();

    settings.setStreamPriorityFor('netease', ['muxed']);

    expect(settings.sourceSettings).toEqual([
      new SourceSettingsEntry({ sourceId: 'netease', streamPriority: 'muxed', useAuthForPlay: true }),
    ]);
  });

  it('leaves one entry of the service, at the end, and the others as they were', () => {
    const youtube = { sourceId: 'youtube', streamPriority: 'hls' };
    const settings = new Settings({
      sourceSettings: [
        new SourceSettingsEntry(youtube),
        new SourceSettingsEntry({ sourceId: 'netease' }),
        new SourceSettingsEntry({ sourceId: 'youtube', streamPriority: 'muxed' }),
      ],
    });
    const before = settings.sourceSettings;

    settings.setUseAuthForPlay('youtube', true);

    expect(settings.sourceSettings).toEqual([
      new SourceSettingsEntry({ sourceId: 'netease' }),
      new SourceSettingsEntry({ ...youtube, useAuthForPlay: true }),
    ]);
    expect(before[0]?.useAuthForPlay).toBe(false);
  });
});

it('reads comma lists as people may have left them', () => {
  const settings = new Settings({ lyricsSourcePriority: ' lrclib,, netease ', disabledLyricsSources: ' ,qqmusic' });
  expect(settings.lyricsSourcePriorityList).toEqual(['lrclib', 'netease']);
  expect(settings.disabledLyricsSourcesSet).toEqual(new Set(['qqmusic']));

  settings.lyricsSourcePriority = '';
  expect(settings.lyricsSourcePriorityList).toEqual(['netease', 'qqmusic', 'lrclib']);
});

it.each([
  ['', ['opus', 'aac']],
  ['aac', ['aac']],
  ['vorbis', ['aac']],
  ['opus, opus', ['opus', 'opus']],
])('reads the formats "%s"', (audioFormatPriority, expected) => {
  expect(new Settings({ audioFormatPriority }).audioFormatPriorityList).toEqual(expected);
});

describe('the rankings of the home page', () => {
  it.each([
    ['', ['bilibili', 'youtube', 'netease']],
    ['netease', ['netease', 'bilibili', 'youtube']],
    ['youtube, another, youtube', ['youtube', 'bilibili', 'netease']],
  ])('are all there in the order "%s"', (homeRankingSourcePriority, expected) => {
    expect(new Settings({ homeRankingSourcePriority }).homeRankingSourcePriorityList).toEqual(expected);
  });

  it('can’t all be hidden', () => {
    const settings = new Settings();

    settings.disabledHomeRankingSourcesSet = new Set(['netease', 'bilibili', 'another']);
    expect(settings.disabledHomeRankingSources).toBe('netease,bilibili');

    settings.disabledHomeRankingSourcesSet = new Set(['netease', 'bilibili', 'youtube']);
    expect(settings.disabledHomeRankingSources).toBe('');
  });
});

it('reads codes that no choice has as the usual choice', () => {
  const missing = -(2 ** 63);
  const settings = new Settings({
    themeModeIndex: missing,
    audioQualityLevelIndex: 3,
    downloadImageOptionIndex: 7,
    lyricsDisplayModeIndex: -1,
    lyricsAiTitleParsingModeIndex: 1,
  });

  expect(settings).toMatchObject({
    themeMode: 'system',
    audioQualityLevel: 'high',
    downloadImageOption: 'coverOnly',
    lyricsDisplayMode: 'original',
    lyricsAiTitleParsingMode: 'off',
  });
});

it('keeps the stored codes of the lyrics modes, which have a gap', () => {
  const settings = new Settings();

  settings.lyricsAiTitleParsingMode = 'advancedAiSelect';

  expect(settings.lyricsAiTitleParsingModeIndex).toBe(3);
  expect(settings.lyricsAiTitleParsingMode).toBe('advancedAiSelect');
});
