import * as v from 'valibot';

const named = v.object({ name: v.nullish(v.string(), '') });

/** NetEase and QQ Music name a song's artists and album alike. */
export const artistNames = v.pipe(
  v.nullish(v.array(named), []),
  v.transform((artists) => artists.flatMap(({ name }) => name || []).join(', ')),
);

export const albumName = v.pipe(
  v.nullish(named, {}),
  v.transform(({ name }) => name),
);
