/** What a text needs to be complete. Sizes, durations and dates come as finished texts. */
export type Values<Name extends string> = Readonly<Record<Name, string | number>>;
