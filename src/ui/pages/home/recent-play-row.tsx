import type { PlayHistory } from '../../../data/models/play-history';
import { useTexts } from '../../../i18n/use-texts';
import { playHistoryMenu, usePlayHistoryActions } from '../../handlers/play-history-actions';
import { RecentPlayCoverImage } from '../../widgets/images/recent-play-cover-image';
import { HorizontalScrollSection } from '../../widgets/layout/horizontal-scroll-section';
import { ContextMenuRegion } from '../../widgets/menus/action-menu';
import { CaptionedCard } from './captioned-card';

export function RecentPlayRow({ plays, cardWidth }: { plays: readonly PlayHistory[]; cardWidth: number }) {
  const t = useTexts();
  const actions = usePlayHistoryActions();
  return (
    <HorizontalScrollSection itemWidth={cardWidth}>
      {plays.map((play) => (
        <ContextMenuRegion
          key={play.trackKey}
          title={play.toTrack().fullTitle}
          actions={() => playHistoryMenu(t)}
          onSelect={(action) => void actions.handle(action, play)}
        >
          <CaptionedCard caption={play.toTrack().fullTitle} onClick={() => void actions.handle('play', play)}>
            <RecentPlayCoverImage imageUrl={play.thumbnailUrl} />
          </CaptionedCard>
        </ContextMenuRegion>
      ))}
    </HorizontalScrollSection>
  );
}
