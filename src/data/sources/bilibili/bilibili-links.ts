import { findLink } from '../find-link';
import { BILIBILI_LIVE_SITE } from './bilibili-config';

const COLLECTION = '21';

/** The id of the favourites folder behind a link to it, or to the page that plays it. */
export function parseFavoritesLink(text: string): string | null {
  const url = siteUrl(text);
  // The same page shows collections of an uploader, whose numbers belong to other folders.
  if (!url || url.searchParams.get('ctype') === COLLECTION) return null;
  const ofFolder = url.pathname.endsWith('/favlist') ? url.searchParams.get('fid') : null;
  return ofFolder || (/\/ml(\d+)(?:\/|$)/.exec(url.pathname)?.[1] ?? null);
}

export function parseVideoLink(text: string): string | null {
  return /\/video\/(BV\w{10})(?:\/|$)/.exec(siteUrl(text)?.pathname ?? '')?.[1] ?? null;
}

function siteUrl(text: string): URL | null {
  const url = findLink(text);
  return url && /^(?:.+\.)?bilibili\.com$/.test(url.hostname) ? url : null;
}

export interface BilibiliLiveUrlParseResult {
  /** As written in the link; the service may keep the room under another number. */
  readonly roomNumber: string;
  readonly canonicalUrl: string;
}

/** Finds the address of a live room in any text. */
export function parseLiveUrl(text: string): BilibiliLiveUrlParseResult | null {
  const [, roomNumber] = /(?:^|[^\w.-])live\.bilibili\.com\/(?:h5\/)?(\d+)(?=$|[/?#\s])/i.exec(text) ?? [];
  return roomNumber ? { roomNumber, canonicalUrl: `${BILIBILI_LIVE_SITE}/${roomNumber}` } : null;
}
