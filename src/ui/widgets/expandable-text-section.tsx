import type { SvgIconComponent } from '@mui/icons-material';
import { Box, Button, Typography } from '@mui/material';
import { useLayoutEffect, useRef, useState } from 'react';
import { useTexts } from '../../i18n/use-texts';

export interface ExpandableTextSectionProps {
  readonly icon: SvgIconComponent;
  readonly title: string;
  readonly text: string;
  readonly collapsedLines?: number;
}

/** A long text of which first only some lines are shown. Give it the text as `key` when it may change. */
export function ExpandableTextSection({ icon: Icon, title, text, collapsedLines = 6 }: ExpandableTextSectionProps) {
  const t = useTexts();
  const body = useRef<HTMLParagraphElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  const [needsExpansion, setNeedsExpansion] = useState(false);

  useLayoutEffect(() => {
    const { scrollHeight = 0, clientHeight = 0 } = body.current ?? {};
    setNeedsExpansion(scrollHeight > clientHeight);
  }, []);

  return (
    <Box component="section">
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 1, color: 'primary.main' }}>
        <Icon sx={{ fontSize: 18 }} />
        <Typography variant="subtitle2" component="h3">
          {title}
        </Typography>
      </Box>
      <Typography
        ref={body}
        variant="body2"
        sx={{
          lineHeight: 1.6,
          whiteSpace: 'pre-line',
          overflowWrap: 'anywhere',
          overflow: 'hidden',
          display: '-webkit-box',
          WebkitBoxOrient: 'vertical',
          WebkitLineClamp: isExpanded ? 'none' : collapsedLines,
        }}
      >
        {text}
      </Typography>
      {needsExpansion && (
        <Box sx={{ textAlign: 'right' }}>
          <Button size="small" aria-expanded={isExpanded} onClick={() => setIsExpanded(!isExpanded)}>
            {isExpanded ? t.trackDetail.collapse : t.trackDetail.expand}
          </Button>
        </Box>
      )}
    </Box>
  );
}
