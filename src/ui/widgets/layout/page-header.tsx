import ArrowBackIcon from '@mui/icons-material/ArrowBack';
import { Box, IconButton, Tooltip, Typography } from '@mui/material';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTexts } from '../../../i18n/use-texts';
import { useIsOpenedAbove, useNavigation } from '../../navigation/navigation';

const ROW = { display: 'flex', alignItems: 'center', gap: 0.5 } as const;

export interface PageHeaderProps {
  /** A text, or a view such as a search field. */
  readonly title: ReactNode;
  /** Icon buttons at the far end. */
  readonly actions?: ReactNode;
  /** Instead of the way back, which stands there on pages that were opened above another. */
  readonly leading?: ReactNode;
  /** Stands out also above what has not scrolled. */
  readonly isRaised?: boolean;
  /** Below the row, such as tabs. */
  readonly children?: ReactNode;
}

/** The bar at the top of a page. Place it beside what scrolls, in the same element: it rises when that has scrolled. */
export function PageHeader({ title, actions, leading, isRaised = false, children }: PageHeaderProps) {
  const bar = useRef<HTMLElement>(null);
  const isAbove = useIsOpenedAbove();
  const [isScrolled, setIsScrolled] = useState(false);

  useEffect(() => {
    const page = bar.current?.parentElement;
    // Scrolling does not bubble, but can be caught on the way down.
    const watch = ({ target }: Event) => {
      if (target instanceof HTMLElement && target.scrollHeight > target.clientHeight)
        setIsScrolled(target.scrollTop > 0);
    };
    page?.addEventListener('scroll', watch, { capture: true, passive: true });
    return () => page?.removeEventListener('scroll', watch, { capture: true });
  }, []);

  const start = leading ?? (isAbove && <BackButton />);
  const isText = typeof title === 'string';
  // Sides of equal width keep a text in the middle, as far as their buttons leave room for it.
  const side = isText ? { ...ROW, flex: '1 0 0' } : { display: 'contents' };
  return (
    <Box
      component="header"
      ref={bar}
      sx={{
        position: 'relative',
        zIndex: 1,
        flexShrink: 0,
        bgcolor: isScrolled || isRaised ? 'surfaceContainer' : 'background.default',
        transition: 'background-color 200ms',
      }}
    >
      <Box sx={{ ...ROW, minHeight: 56, pl: start || isText ? 0.5 : 2, pr: 1 }}>
        <Box sx={side}>{start}</Box>
        {isText ? (
          <Typography variant="h6" component="h1" noWrap>
            {title}
          </Typography>
        ) : (
          <Box sx={{ flex: 1, minWidth: 0 }}>{title}</Box>
        )}
        <Box sx={{ ...side, justifyContent: 'flex-end' }}>{actions}</Box>
      </Box>
      {children}
    </Box>
  );
}

export function BackButton() {
  const t = useTexts();
  const navigation = useNavigation();
  return (
    <Tooltip title={t.general.back}>
      <IconButton color="inherit" aria-label={t.general.back} onClick={navigation.back}>
        <ArrowBackIcon />
      </IconButton>
    </Tooltip>
  );
}
