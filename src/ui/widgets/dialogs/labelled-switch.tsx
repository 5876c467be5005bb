import { Box, FormControlLabel, Switch, Typography } from '@mui/material';

export interface LabelledSwitchProps {
  readonly label: string;
  readonly hint: string;
  readonly isOn: boolean;
  readonly isDisabled?: boolean;
  readonly onChange: (isOn: boolean) => void;
}

export function LabelledSwitch({ label, hint, isOn, isDisabled = false, onChange }: LabelledSwitchProps) {
  return (
    <FormControlLabel
      labelPlacement="start"
      control={<Switch checked={isOn} disabled={isDisabled} onChange={({ target }) => onChange(target.checked)} />}
      label={
        <Box>
          <Typography>{label}</Typography>
          <Typography variant="body2" color="textSecondary">
            {hint}
          </Typography>
        </Box>
      }
      sx={{ m: 0, gap: 2, justifyContent: 'space-between' }}
    />
  );
}
