import { Account } from '../../models/account';
import { collectionSchema } from '../collection-schema';
import { date, flag, optional, text } from '../property';

export const accountSchema = collectionSchema<Account>({
  name: 'Account',
  create: (fields) => new Account(fields),
  properties: {
    platform: text,
    userId: optional(text),
    userName: optional(text),
    avatarUrl: optional(text),
    isLoggedIn: flag,
    lastRefreshed: optional(date),
    loginAt: optional(date),
    isVip: flag,
  },
  columns: { platform: 'plain' },
  isResident: true,
});
