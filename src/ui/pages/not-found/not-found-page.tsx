import { Box, Button } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import { useNavigation } from '../../navigation/navigation';
import { ErrorDisplay } from '../../widgets/feedback/error-display';

export function NotFoundPage() {
  const t = useTexts();
  const navigation = useNavigation();
  return (
    <Box sx={{ height: 1, overflowY: 'auto' }}>
      <ErrorDisplay
        type="notFound"
        message={t.error.notFoundSubtitle}
        action={
          <Button variant="contained" onClick={() => navigation.begin('/')}>
            {t.nav.home}
          </Button>
        }
      />
    </Box>
  );
}
