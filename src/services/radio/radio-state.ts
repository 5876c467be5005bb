import type { RadioStation } from '../../data/models/radio-station';

/** What a room tells of its broadcast. */
export interface Broadcast {
  readonly viewerCount: number | null;
  readonly liveStartTime: Date | null;
  readonly description: string | null;
  /** Separated by commas. */
  readonly tags: string | null;
  readonly announcement: string | null;
  readonly areaName: string | null;
}

export interface RadioPlaybackState extends Broadcast {
  /** Opened, played, paused, reconnected or waited for. Null while the radio is off. */
  readonly currentStation: RadioStation | null;
  /** Pressed, and now asked whether it is live. What plays goes on meanwhile. */
  readonly askedStation: RadioStation | null;
  readonly isPlaying: boolean;
  readonly isLoading: boolean;
  readonly isBuffering: boolean;
  /** The last failure, in words for the person. Stays until the next station is opened. */
  readonly error: string | null;
  /** Since the station was opened, reconnections included. */
  readonly playDurationMs: number;
  /** Since the stream last broke. */
  readonly reconnectAttempts: number;
  /** Why there is no sound, while the radio means to bring it back. */
  readonly reconnectMessage: string | null;
}

export interface RadioState extends RadioPlaybackState {
  /** In their stored order. */
  readonly stations: readonly RadioStation[];
  readonly stationsStatus: 'loading' | 'loaded' | 'failed';
  /** Whether a station broadcasts, by its id, as last known. */
  readonly liveStatus: ReadonlyMap<number, boolean>;
  readonly isRefreshingStatus: boolean;
}

/** No stream is open, and none is on its way. */
export const silence = {
  isPlaying: false,
  isLoading: false,
  isBuffering: false,
  reconnectAttempts: 0,
  reconnectMessage: null,
} as const;

export const radioOff = {
  ...silence,
  currentStation: null,
  askedStation: null,
  playDurationMs: 0,
  viewerCount: null,
  liveStartTime: null,
  description: null,
  tags: null,
  announcement: null,
  areaName: null,
} as const;

export const initialRadioState: RadioState = {
  ...radioOff,
  error: null,
  stations: [],
  stationsStatus: 'loading',
  liveStatus: new Map(),
  isRefreshingStatus: false,
};

export function isStationLive({ liveStatus }: Pick<RadioState, 'liveStatus'>, id: number): boolean {
  return liveStatus.get(id) ?? false;
}

/** As which station a room from a search plays. */
export function stationOf({ stations }: Pick<RadioState, 'stations'>, room: RadioStation): RadioStation {
  return stations.find(({ url }) => url === room.url) ?? stations.find((other) => other.isSameRoom(room)) ?? room;
}

/** Whether the station at an address was pressed and is on its way. */
export function isStationLoading({ askedStation, currentStation, isLoading }: RadioState, url: string): boolean {
  return askedStation?.url === url || (isLoading && currentStation?.url === url);
}

/** Those that broadcast, then the others; each in their stored order. */
export function liveStationsFirst(state: Pick<RadioState, 'stations' | 'liveStatus'>): RadioStation[] {
  return state.stations.toSorted((a, b) => Number(isStationLive(state, b.id)) - Number(isStationLive(state, a.id)));
}
