import type { Timer } from './clock';

/** `setTimeout` and `setInterval` take a longer time for none at all. */
export const LONGEST_WAIT_MS = 2 ** 31 - 1;

/** Rings once, after any delay: a month is a month, and Infinity never comes. */
export function startTimer(delayMs: number, ring: () => void): Timer {
  let timer: ReturnType<typeof setTimeout>;
  const wait = (leftMs: number) => {
    const nextMs = leftMs - LONGEST_WAIT_MS;
    timer = nextMs > 0 ? setTimeout(() => wait(nextMs), LONGEST_WAIT_MS) : setTimeout(ring, leftMs);
  };
  wait(delayMs);
  return { cancel: () => clearTimeout(timer) };
}
