import type { Over, UniqueIdentifier } from '@dnd-kit/core';
import { useTexts } from '../../../i18n/use-texts';

/** What a screen reader says while one of these is dragged to another place among them. */
export function useDragAnnouncements(ids: readonly UniqueIdentifier[]) {
  const t = useTexts();
  const tellPlace = ({ over }: { over: Over | null }) =>
    over ? t.queue.draggedTo({ index: ids.indexOf(over.id) + 1 }) : undefined;
  return {
    screenReaderInstructions: { draggable: t.queue.dragHint },
    announcements: {
      onDragStart: () => undefined,
      onDragOver: tellPlace,
      onDragEnd: tellPlace,
      onDragCancel: () => undefined,
    },
  };
}
