import { type InitialFields, setFields } from './initial-fields';
import { unsavedId } from './stored-record';

/** What a chat service read out of a video's title, kept until the application ends. */
export class LyricsTitleParseCache {
  id = unsavedId;
  trackUniqueKey: string;
  sourceType: string;
  parsedTrackName: string;
  parsedArtistName: string | null = null;
  /** 0 to 1, as the service states it. */
  confidence = 0;
  /** The kind of service that answered. */
  provider: string;
  model: string;
  createdAt = new Date();
  updatedAt = new Date();

  constructor(
    fields: InitialFields<
      LyricsTitleParseCache,
      'trackUniqueKey' | 'sourceType' | 'parsedTrackName' | 'provider' | 'model'
    >,
  ) {
    this.trackUniqueKey = fields.trackUniqueKey;
    this.sourceType = fields.sourceType;
    this.parsedTrackName = fields.parsedTrackName;
    this.provider = fields.provider;
    this.model = fields.model;
    setFields<LyricsTitleParseCache>(this, fields);
  }
}
