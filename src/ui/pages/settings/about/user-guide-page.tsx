import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import { Accordion, AccordionDetails, AccordionSummary, alpha, Box, Typography, useTheme } from '@mui/material';
import { useTexts } from '../../../../i18n/use-texts';
import { RADIUS } from '../../../theme/layout';
import { SettingsFrame } from '../tiles/settings-frame';
import { type Chapter, chaptersOf, type Tip } from './user-guide-chapters';

export function UserGuidePage() {
  const t = useTexts();
  return (
    <SettingsFrame title={t.settings.userGuide.title}>
      <Box sx={{ px: 2, pt: 1, display: 'grid', gap: 2 }}>
        {chaptersOf(t.userGuide).map((chapter, index) => (
          <ChapterCard key={chapter.title} chapter={chapter} startsOpen={index === 0} />
        ))}
      </Box>
    </SettingsFrame>
  );
}

function ChapterCard({ chapter, startsOpen }: { chapter: Chapter; startsOpen: boolean }) {
  const { title, Icon, accent, tips, isNumbered } = chapter;
  const { palette } = useTheme();
  const color = accent === 'tertiary' ? palette.tertiary : palette[accent].main;
  return (
    <Accordion
      square
      disableGutters
      elevation={0}
      defaultExpanded={startsOpen}
      slotProps={{ heading: { component: 'h2' } }}
      sx={{ bgcolor: 'surfaceContainerHighest', borderRadius: RADIUS.lg, '&::before': { display: 'none' } }}
    >
      <AccordionSummary
        expandIcon={<ExpandMoreIcon />}
        slotProps={{ content: { sx: { alignItems: 'center', gap: 1.5 } } }}
        sx={{ borderRadius: RADIUS.lg }}
      >
        <Icon sx={{ p: 1, fontSize: 36, color, bgcolor: alpha(color, 0.15), borderRadius: RADIUS.md }} />
        <Typography component="span" sx={{ fontWeight: 700 }}>
          {title}
        </Typography>
      </AccordionSummary>
      <AccordionDetails sx={{ pt: 0.5 }}>
        <Box component={isNumbered ? 'ol' : 'ul'} sx={{ m: 0, p: 0, display: 'grid', gap: 1.5 }}>
          {tips.map((tip, index) => (
            <TipRow key={tip[1]} tip={tip} step={isNumbered ? index + 1 : null} />
          ))}
        </Box>
      </AccordionDetails>
    </Accordion>
  );
}

function TipRow({ tip: [Icon, title, description], step }: { tip: Tip; step: number | null }) {
  return (
    <Box component="li" sx={{ display: 'grid', gridTemplateColumns: '36px minmax(0, 1fr)', columnGap: 1.5 }}>
      {step ? <StepNumber step={step} /> : <Icon color="action" fontSize="small" sx={{ mx: 'auto', mt: 0.25 }} />}
      <div>
        <Typography sx={{ display: 'flex', alignItems: 'center', gap: 0.5, fontWeight: 500 }}>
          {step && <Icon color="action" sx={{ fontSize: 16 }} />}
          {title}
        </Typography>
        <Typography variant="body2" color="textSecondary" sx={{ mt: 0.25 }}>
          {description}
        </Typography>
      </div>
    </Box>
  );
}

function StepNumber({ step }: { step: number }) {
  return (
    <Box
      sx={{
        mx: 'auto',
        width: 28,
        height: 28,
        display: 'grid',
        placeContent: 'center',
        borderRadius: '50%',
        bgcolor: 'primary.main',
        color: 'primary.contrastText',
        fontSize: 14,
        fontWeight: 700,
      }}
    >
      {step}
    </Box>
  );
}
