import { Box, Button, Typography } from '@mui/material';
import { useLayoutEffect, useRef, useState } from 'react';
import { useTexts } from '../../../i18n/use-texts';
import { atMostLines } from '../../theme/layout';
import { SectionHeader, type SectionHeaderProps } from './section-header';

export interface ExpandableTextSectionProps extends SectionHeaderProps {
  readonly text: string;
  readonly collapsedLines?: number;
}

export function ExpandableTextSection(props: ExpandableTextSectionProps) {
  return <Section key={props.text} {...props} />;
}

function Section({ icon, title, text, collapsedLines = 6 }: ExpandableTextSectionProps) {
  const t = useTexts();
  const body = useRef<HTMLParagraphElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  const [needsExpansion, setNeedsExpansion] = useState(false);

  useLayoutEffect(() => {
    const { current } = body;
    if (!current || isExpanded) return;
    const measure = () => setNeedsExpansion(current.scrollHeight > current.clientHeight);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, [isExpanded]);

  return (
    <Box component="section">
      <SectionHeader icon={icon} title={title} />
      <Typography
        ref={body}
        variant="body2"
        sx={{
          lineHeight: 1.6,
          whiteSpace: 'pre-line',
          overflowWrap: 'anywhere',
          ...(!isExpanded && atMostLines(collapsedLines)),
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
