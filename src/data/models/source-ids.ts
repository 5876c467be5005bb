import { textAt } from '../../i18n/texts';

export const SourceIds = {
  bilibili: 'bilibili',
  youtube: 'youtube',
  netease: 'netease',

  /** The service's name in the person's language; an unknown id stands for itself. */
  displayNameFor(sourceId: string): string {
    const name = textAt(`importPlatform.${sourceId}`);
    return typeof name === 'string' ? name : sourceId;
  },
} as const;
