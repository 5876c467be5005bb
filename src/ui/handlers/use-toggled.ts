import { useCallback, useState } from 'react';

/** What was toggled an odd number of times, such as the rows that are unfolded. */
export function useToggled<T>(): readonly [ReadonlySet<T>, (item: T) => void] {
  const [toggled, setToggled] = useState<ReadonlySet<T>>(new Set());
  const toggle = useCallback((item: T) => {
    setToggled((before) => {
      const after = new Set(before);
      if (!after.delete(item)) after.add(item);
      return after;
    });
  }, []);
  return [toggled, toggle];
}
