import { type ComponentType, useEffect, useState } from 'react';
import type { PageCode } from '../../navigation/page-code';

/** A view that the first screen does not wait for. Null until it is there: whoever shows it keeps its room free. */
export function useLater<Props>(code: PageCode<Props>): ComponentType<Props> | null {
  const [View, setView] = useState(() => code.Page);
  useEffect(() => {
    if (View) return;
    const frame = requestAnimationFrame(() => void code.load().then((Loaded) => setView(() => Loaded)));
    return () => cancelAnimationFrame(frame);
  }, [code, View]);
  return View;
}
