import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  MouseSensor,
  TouchSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import {
  arrayMove,
  rectSortingStrategy,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
} from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import DragIndicatorIcon from '@mui/icons-material/DragIndicator';
import { Box } from '@mui/material';
import type { Playlist } from '../../../data/models/playlist';
import { playlistListProvider } from '../../../providers/library/playlist-list';
import { useContainer } from '../../../state/react';
import { RADIUS } from '../../theme/layout';
import { useDragAnnouncements } from '../../widgets/gestures/use-drag-announcements';
import { PlaylistCard } from '../../widgets/library/playlist-card';
import { CardGrid, PlaylistCover } from './playlist-grid';

/** A finger that moves earlier scrolls. */
const HOLD_MS = 150;

/** The cards in the same places, to be dragged by mouse, finger or keyboard. Each drop is stored at once. */
export function SortablePlaylistGrid({ playlists }: { playlists: readonly Playlist[] }) {
  const container = useContainer();
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 4 } }),
    useSensor(TouchSensor, { activationConstraint: { delay: HOLD_MS, tolerance: 8 } }),
    useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
  );
  const ids = playlists.map(({ id }) => id);
  const accessibility = useDragAnnouncements(ids);
  const drop = ({ active, over }: DragEndEvent) => {
    if (!over || over.id === active.id) return;
    const order = arrayMove(ids, ids.indexOf(Number(active.id)), ids.indexOf(Number(over.id)));
    void container.read(playlistListProvider.notifier).updatePlaylistsOrder(order);
  };
  return (
    <DndContext sensors={sensors} accessibility={accessibility} collisionDetection={closestCenter} onDragEnd={drop}>
      <SortableContext items={ids} strategy={rectSortingStrategy}>
        <CardGrid>
          {playlists.map((playlist) => (
            <SortableCard key={playlist.id} playlist={playlist} />
          ))}
        </CardGrid>
      </SortableContext>
    </DndContext>
  );
}

function SortableCard({ playlist }: { playlist: Playlist }) {
  const { setNodeRef, attributes, listeners, transform, transition, isDragging } = useSortable({ id: playlist.id });
  return (
    <Box
      ref={setNodeRef}
      {...attributes}
      {...listeners}
      aria-roledescription={undefined}
      style={{ transform: CSS.Translate.toString(transform), transition }}
      sx={{
        borderRadius: RADIUS.lg,
        cursor: isDragging ? 'grabbing' : 'grab',
        touchAction: 'manipulation',
        userSelect: 'none',
        ...(isDragging && { zIndex: 1, boxShadow: 8 }),
      }}
    >
      <PlaylistCard playlist={playlist} cover={<PlaylistCover playlistId={playlist.id} />} trailing={<DragMark />} />
    </Box>
  );
}

function DragMark() {
  return (
    <Box
      sx={{
        display: 'grid',
        p: 0.5,
        borderRadius: RADIUS.md,
        bgcolor: 'primary.main',
        color: 'primary.contrastText',
        opacity: 0.9,
      }}
    >
      <DragIndicatorIcon sx={{ fontSize: 20 }} />
    </Box>
  );
}
