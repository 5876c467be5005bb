import { dayOf } from '../../core/formatting/local-time';
import { platformProvider } from '../../platform-provider';
import { provider } from '../../state/provider';

const LOOKS_AGAIN_WITHIN_MS = 60_000;

/** The midnight at which the present day began. Timers stand still while the machine sleeps, so one alone may miss the next. */
export const todayProvider = provider(
  'today',
  (ref) => {
    const { clock } = ref.watch(platformProvider);
    const now = clock.now();
    const untilMidnightMs = dayOf(now, 1) - now.getTime();
    const timer = clock.after(Math.min(untilMidnightMs, LOOKS_AGAIN_WITHIN_MS), () => ref.invalidateSelf());
    ref.onDispose(() => timer.cancel());
    return dayOf(now);
  },
  { autoDispose: true },
);
