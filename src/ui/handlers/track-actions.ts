import type { SvgIconComponent } from '@mui/icons-material';
import AddToQueueIcon from '@mui/icons-material/AddToQueue';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import PlaylistAddIcon from '@mui/icons-material/PlaylistAdd';
import QueuePlayNextIcon from '@mui/icons-material/QueuePlayNext';
import type { Texts } from '../../i18n/zh-cn';
import type { MenuAction } from '../widgets/menus/action-menu';

/** What every menu of tracks offers, in the order in which it stands there. */
const trackActions = {
  play: { icon: PlayArrowIcon, label: 'play' },
  play_next: { icon: QueuePlayNextIcon, label: 'playNext' },
  add_to_queue: { icon: AddToQueueIcon, label: 'addToQueue' },
  add_to_playlist: { icon: PlaylistAddIcon, label: 'addToPlaylist' },
} as const satisfies Record<string, { icon: SvgIconComponent; label: keyof Texts['general'] }>;

export type TrackAction = keyof typeof trackActions;
/** What can be done with several tracks at once. */
export type MultiTrackAction = Exclude<TrackAction, 'play'>;

/** False for the entries that a page has added to its menu. */
export function isTrackAction(id: string): id is TrackAction {
  return Object.hasOwn(trackActions, id);
}

export function trackMenu(t: Texts): readonly MenuAction<TrackAction>[] {
  return (Object.keys(trackActions) as TrackAction[]).map((id) => {
    const { icon, label } = trackActions[id];
    return { id, icon, label: t.general[label] };
  });
}

export function multiTrackMenu(t: Texts): readonly MenuAction<MultiTrackAction>[] {
  return trackMenu(t).filter((action): action is MenuAction<MultiTrackAction> => action.id !== 'play');
}
