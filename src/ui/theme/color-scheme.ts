import {
  argbFromHex,
  Hct,
  hexFromArgb,
  MaterialDynamicColors,
  SchemeTonalSpot,
} from '@material/material-color-utilities';

/** What a colour is for, independent of light and dark. */
export interface ColorRoles {
  primary: string;
  onPrimary: string;
  primaryContainer: string;
  onPrimaryContainer: string;
  secondary: string;
  onSecondary: string;
  secondaryContainer: string;
  onSecondaryContainer: string;
  tertiary: string;
  onTertiary: string;
  tertiaryContainer: string;
  onTertiaryContainer: string;
  error: string;
  onError: string;
  errorContainer: string;
  onErrorContainer: string;
  surface: string;
  onSurface: string;
  onSurfaceVariant: string;
  surfaceContainerLowest: string;
  surfaceContainerLow: string;
  surfaceContainer: string;
  surfaceContainerHigh: string;
  surfaceContainerHighest: string;
  outline: string;
  outlineVariant: string;
  inverseSurface: string;
  inverseOnSurface: string;
  inversePrimary: string;
  scrim: string;
  shadow: string;
}

export type Brightness = 'light' | 'dark';

export const DEFAULT_SEED = '#6750a4';

/** Every role from one seed colour. A colour that the person chose appears itself, not a shade of it. */
export function colorRoles(brightness: Brightness, chosen: string | null): ColorRoles {
  const seed = Hct.fromInt(argbFromHex(chosen ?? DEFAULT_SEED));
  const scheme = new SchemeTonalSpot(seed, brightness === 'dark', 0);
  const colors = new MaterialDynamicColors();
  const role = (color: { getArgb(from: SchemeTonalSpot): number }) => hexFromArgb(color.getArgb(scheme));
  const generated: ColorRoles = {
    primary: role(colors.primary()),
    onPrimary: role(colors.onPrimary()),
    primaryContainer: role(colors.primaryContainer()),
    onPrimaryContainer: role(colors.onPrimaryContainer()),
    secondary: role(colors.secondary()),
    onSecondary: role(colors.onSecondary()),
    secondaryContainer: role(colors.secondaryContainer()),
    onSecondaryContainer: role(colors.onSecondaryContainer()),
    tertiary: role(colors.tertiary()),
    onTertiary: role(colors.onTertiary()),
    tertiaryContainer: role(colors.tertiaryContainer()),
    onTertiaryContainer: role(colors.onTertiaryContainer()),
    error: role(colors.error()),
    onError: role(colors.onError()),
    errorContainer: role(colors.errorContainer()),
    onErrorContainer: role(colors.onErrorContainer()),
    surface: role(colors.surface()),
    onSurface: role(colors.onSurface()),
    onSurfaceVariant: role(colors.onSurfaceVariant()),
    surfaceContainerLowest: role(colors.surfaceContainerLowest()),
    surfaceContainerLow: role(colors.surfaceContainerLow()),
    surfaceContainer: role(colors.surfaceContainer()),
    surfaceContainerHigh: role(colors.surfaceContainerHigh()),
    surfaceContainerHighest: role(colors.surfaceContainerHighest()),
    outline: role(colors.outline()),
    outlineVariant: role(colors.outlineVariant()),
    inverseSurface: role(colors.inverseSurface()),
    inverseOnSurface: role(colors.inverseOnSurface()),
    inversePrimary: role(colors.inversePrimary()),
    scrim: role(colors.scrim()),
    shadow: role(colors.shadow()),
  };
  if (!chosen) return generated;
  const primaryContainer = blend(chosen, generated.surface, brightness === 'dark' ? 0.32 : 0.18);
  return {
    ...generated,
    primary: chosen,
    primaryContainer,
    onPrimary: foregroundFor(chosen),
    onPrimaryContainer: foregroundFor(primaryContainer),
  };
}

/** Black or white, whichever is easier to read on the colour. */
export function foregroundFor(color: string): '#000000' | '#ffffff' {
  const luminance = relativeLuminance(color);
  return (luminance + 0.05) / 0.05 >= 1.05 / (luminance + 0.05) ? '#000000' : '#ffffff';
}

function channels(color: string): [number, number, number] {
  const argb = argbFromHex(color);
  return [(argb >> 16) & 255, (argb >> 8) & 255, argb & 255];
}

/** The colour over the background, at an opacity of 0 to 1. */
export function blend(color: string, background: string, opacity: number): string {
  const below = channels(background);
  const mixed = channels(color).map((value, index) =>
    Math.round(value * opacity + (below[index] ?? 0) * (1 - opacity)),
  );
  return `#${mixed.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
}

function relativeLuminance(color: string): number {
  const [red, green, blue] = channels(color).map((value) => {
    const share = value / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
