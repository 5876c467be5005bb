/** An invented song. Every answer of the stand-in is derived from these rows, so that the services agree. */
export interface Song {
  readonly title: string;
  readonly artists: readonly string[];
  readonly album: string;
  readonly durationMs: number;
  /** Of the tone that stands for the music, in Hz. */
  readonly pitch: number;
  readonly playCount: number;
  readonly published: Date;
  /** Lines with their start; the translation belongs to the Chinese texts. */
  readonly lyrics: readonly { readonly atMs: number; readonly text: string; readonly translation?: string }[];
  readonly bilibili: {
    readonly bvid: string;
    readonly aid: number;
    /** One entry for each part. */
    readonly parts: readonly { readonly cid: number; readonly title: string; readonly durationMs: number }[];
  };
  readonly youtube: { readonly id: string; readonly access: 'open' | 'private' };
  readonly netease: { readonly id: number; readonly access: 'open' | 'membership' | 'blocked' };
  readonly qqMusic: { readonly mid: string };
  readonly spotify: { readonly id: string };
}
