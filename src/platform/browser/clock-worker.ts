/** Keeps time for the page, whose own timers are slowed while it is hidden. */
const timers = new Map<number, ReturnType<typeof setTimeout>>();

export type ClockCommand =
  | { readonly kind: 'after' | 'every'; readonly id: number; readonly ms: number }
  | { readonly kind: 'cancel'; readonly id: number };

self.onmessage = ({ data }: MessageEvent<ClockCommand>) => {
  if (data.kind === 'cancel') {
    clearTimeout(timers.get(data.id));
    timers.delete(data.id);
    return;
  }
  const ring = () => {
    if (data.kind === 'after') timers.delete(data.id);
    self.postMessage(data.id);
  };
  timers.set(data.id, data.kind === 'after' ? setTimeout(ring, data.ms) : setInterval(ring, data.ms));
};
