/** What the database can keep. */
export interface StoredRecord {
  id: number;
}

/** The id of a record until it is first stored. */
export const unsavedId = -(2 ** 63);
