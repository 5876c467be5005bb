/** What the service may change at any time: its hosts, its zones and the key table of its web player. */
export const BILIBILI_API = 'https://api.bilibili.com';
export const BILIBILI_LIVE_API = 'https://api.live.bilibili.com';
export const BILIBILI_SITE = 'https://www.bilibili.com';
export const BILIBILI_SPACE_SITE = 'https://space.bilibili.com';
export const BILIBILI_LIVE_SITE = 'https://live.bilibili.com';

/** The zone whose ranking is the music chart, and the number that it gets where the service counts its zones anew. */
export const MUSIC_ZONE = '3';
export const NEW_MUSIC_ZONE = '1003';

/** The characters of the signing key, by their place in the two names that the service hands out. */
export const SIGNING_KEY_ORDER: readonly number[] = [
  46, 47, 18, 2, 53, 8, 23, 32, 15, 50, 10, 31, 58, 3, 45, 35, 27, 43, 5, 49, 33, 9, 42, 19, 29, 28, 14, 39, 12, 38, 41,
  13,
];
