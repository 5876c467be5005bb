import CloseIcon from '@mui/icons-material/Close';
import SearchIcon from '@mui/icons-material/Search';
import { Box, IconButton, InputBase, Tooltip } from '@mui/material';
import type { Ref } from 'react';
import { useTexts } from '../../../i18n/use-texts';
import { RADIUS } from '../../theme/layout';
import { rowFocus } from '../../widgets/row-focus';

export interface SearchFieldProps {
  readonly text: string;
  readonly onChange: (text: string) => void;
  readonly onSubmit: () => void;
  readonly onClear: () => void;
  readonly inputRef: Ref<HTMLInputElement>;
}

export function SearchField({ text, onChange, onSubmit, onClear, inputRef }: SearchFieldProps) {
  const t = useTexts();
  return (
    <Box
      component="form"
      role="search"
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
      sx={{
        display: 'flex',
        alignItems: 'center',
        height: 48,
        pl: 2,
        pr: 0.5,
        borderRadius: RADIUS.pill,
        bgcolor: 'surfaceContainerHighest',
        '&:has(input:focus)': { boxShadow: ({ palette }) => `inset 0 0 0 2px ${palette.primary.main}` },
      }}
    >
      <SearchIcon sx={{ mr: 1.5, color: 'text.secondary' }} />
      <InputBase
        fullWidth
        value={text}
        onChange={(event) => onChange(event.target.value)}
        placeholder={t.searchPage.hint}
        inputRef={inputRef}
        slotProps={{
          input: {
            ...rowFocus,
            'aria-label': t.searchPage.hint,
            enterKeyHint: 'search',
            autoComplete: 'off',
            spellCheck: false,
          },
        }}
        sx={{ '& input:focus-visible': { outline: 'none' } }}
      />
      {text !== '' && (
        <Tooltip title={t.general.clear}>
          <IconButton aria-label={t.general.clear} onClick={onClear}>
            <CloseIcon />
          </IconButton>
        </Tooltip>
      )}
    </Box>
  );
}
