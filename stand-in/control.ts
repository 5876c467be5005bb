import { type BilibiliFolder, initialBilibiliFolders } from './bilibili/initial-folders';
import type { Failures } from './failures';
import { initialNeteasePlaylists, type NeteasePlaylist } from './netease/initial-playlists';
import { initialYoutubePlaylists, type YoutubePlaylist } from './youtube/initial-playlists';

/** Live status as Bilibili numbers it: off, live, replay. */
export type RoomStatus = 0 | 1 | 2;

/** The connection breaks, stays open in silence, or is closed in good order. */
type BroadcastEnd = 'cut' | 'stall' | 'end';

export type QrState = 'waiting' | 'scanned' | 'expired' | 'confirmed';

/** How the services see the logins that they have handed out. The next login is a good one again. */
interface Logins {
  /** Aged cookies still work, and want to be exchanged. */
  bilibili: 'good' | 'aged' | 'expired';
  netease: 'good' | 'expired';
  /** Restless logins count only with the cookies that the site renews. */
  youtube: 'good' | 'restless' | 'expired';
}

/** YouTube takes the visitor for a bot, or has had too many requests; or an outdated client is shown a notice. */
export type YoutubeRefusal = 'botCheck' | 'tooManyRequests' | 'notice';

/** How far away the services are, and how much comes through from all of them together. */
export interface Line {
  roundTripMs: number;
  megabitsPerSecond: number;
}

/** All that changes while a stand-in runs: by the requests that it gets, by a test or by POST /_control. */
export interface StandInControl {
  /** Status of live rooms by real room id, in place of their own. */
  live: Record<string, RoomStatus>;
  /** What befalls the stream of a room, once, by real room id. The room stays live. */
  broadcastEnd: Record<string, BroadcastEnd>;
  /** Streams that begin from now on come so many times faster than they sound. */
  broadcastSpeed: number;
  /** Some rooms offer no FLV, but only HLS. */
  broadcastFormat: 'flv' | 'hls';
  /** What the next polls of a login QR code find; "auto" goes from waiting over scanned to confirmed by itself. */
  qr: 'auto' | QrState;
  /**
   * Bilibili's confirmed code sets no cookies, but names a link on this host that does. passport.bilibili.com sets only
   * the first, and leads on to the others.
   */
  qrTicketHost: string | null;
  logins: Logins;
  /** The values of Bilibili's SESSDATA that were handed out, the oldest first, and whether an exchange has ended them. */
  bilibiliSessions: { readonly id: string; isReplaced: boolean }[];
  /** How often each login code was asked about, by its key. */
  qrPolls: Record<string, number>;
  /** The device that each of NetEase's login codes was made for, by its key; null where the phone won't know it. */
  neteaseQrDevices: Record<string, string | null>;
  /** NetEase refuses logins by QR code, but only when the person has confirmed them. */
  neteaseRefusesQr: boolean;
  /** The playlists that the services keep, those of the account among them. */
  playlists: { bilibili: BilibiliFolder[]; netease: NeteasePlaylist[]; youtube: YoutubePlaylist[] };
  /** Such as {"/x/web-interface/nav": 503, "music.163.com": {"code": -460, "times": 2}}. */
  fail: Failures;
  /** Bilibili refuses some paths to visitors from elsewhere. */
  isInChina: boolean;
  /** A visitor's search on Bilibili's signed path brings nothing but a ticket for a captcha. */
  bilibiliWantsCaptcha: boolean;
  /** After some hundred searches, Bilibili lets only those search on who are logged in. */
  bilibiliWantsLogin: boolean;
  /** Videos, by their bvid, of which Bilibili gives visitors only a preview. */
  supportersVideos: readonly string[];
  /**
   * The form in which YouTube serves its pages, and the entries and ends of its playlists. In the newest one, search
   * results are like those entries, and playlists have no side bar.
   */
  youtubeLayout: 'older' | 'newer' | 'newest';
  /** YouTube refuses searches and comments to older versions of its client for browsers, and cuts their lists short. */
  oldestYoutubeVersion: string;
  /** What YouTube answers in place of a video, and to how many more requests; to all when `times` is absent. */
  youtubeRefusal: { readonly answer: YoutubeRefusal; times?: number } | null;
  /** Where the requests come from. YouTube's streams are only for the address that has asked for them. */
  listenerAddress: string;
  /** YouTube refuses streams, as it does at times, to another User-Agent than that of whoever got the address. */
  youtubeMindsUserAgents: boolean;
  /** YouTube's clients, such as VISIONOS, whose streams it has come to refuse for good. */
  youtubeRefusedClients: readonly string[];
  /** The search that QQ Music leaves to those who are not logged in. In most places, the one by names has ended. */
  qqMusicSearch: 'byLyrics' | 'byNames' | 'none';
  /** What lies between QOR and the services; null for nothing, as they run on this machine. */
  line: Line | null;
  /** Nothing answers, as if there were no network. */
  isOffline: boolean;
}

/** What a login QR code shows after so many polls. */
export function qrStateAfter(polls: number, { qr }: StandInControl): QrState {
  return qr === 'auto' ? ((['waiting', 'scanned'] as const)[polls] ?? 'confirmed') : qr;
}

export function defaultControl(): StandInControl {
  return {
    live: {},
    broadcastEnd: {},
    broadcastSpeed: 1,
    broadcastFormat: 'flv',
    qr: 'auto',
    qrTicketHost: null,
    logins: { bilibili: 'good', netease: 'good', youtube: 'good' },
    bilibiliSessions: [],
    qrPolls: {},
    neteaseQrDevices: {},
    neteaseRefusesQr: false,
    playlists: {
      bilibili: initialBilibiliFolders(),
      netease: initialNeteasePlaylists(),
      youtube: initialYoutubePlaylists(),
    },
    fail: {},
    isInChina: false,
    bilibiliWantsCaptcha: false,
    bilibiliWantsLogin: false,
    supportersVideos: [],
    youtubeLayout: 'newer',
    oldestYoutubeVersion: '2.20260601',
    youtubeRefusal: null,
    listenerAddress: '203.0.113.7',
    youtubeMindsUserAgents: false,
    youtubeRefusedClients: [],
    qqMusicSearch: 'byLyrics',
    line: null,
    isOffline: false,
  };
}
