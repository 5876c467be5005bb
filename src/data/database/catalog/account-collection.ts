import { t } from '../../../i18n/texts';
import { accountSchema } from '../schemas/account-schema';
import { databaseCollection } from './database-collection';
import { showFields, showUrl } from './value-texts';

export const accountCollection = databaseCollection(accountSchema, {
  titleOf: (account) => account.userName ?? account.platform,
  subtitleOf: (account) => `ID: ${account.id} | ${account.platform}`,
  sectionsOf: (account) => [
    {
      title: t.databaseViewer.basicInfo,
      entries: {
        ...showFields(account, 'id', 'platform', 'userId', 'userName'),
        avatarUrl: showUrl(account.avatarUrl),
      },
    },
    { title: 'Login State', entries: showFields(account, 'isLoggedIn', 'isVip', 'lastRefreshed', 'loginAt') },
  ],
});
