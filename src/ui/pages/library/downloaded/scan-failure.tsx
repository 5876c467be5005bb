import { userMessageFor } from '../../../../core/errors/user-message';
import { useTexts } from '../../../../i18n/use-texts';
import { ErrorDisplay } from '../../../widgets/feedback/error-display';

/** In place of what a folder holds, when it could not be read. */
export function ScanFailure({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const message = useTexts().library.loadFailedWithError({ error: userMessageFor(error) });
  return <ErrorDisplay type="general" message={message} onRetry={onRetry} />;
}
