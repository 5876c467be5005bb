import { type InitialFields, setFields } from './initial-fields';
import { unsavedId } from './stored-record';
import { TrackKey } from './track-key';

/** A live room kept as a radio station. */
export class RadioStation {
  id = unsavedId;
  /** The live room's page; no two stations share one. */
  url: string;
  title: string;
  thumbnailUrl: string | null = null;
  hostName: string | null = null;
  hostAvatarUrl: string | null = null;
  hostUid: number | null = null;
  sourceType: string;
  /** The live room's id at the service. */
  sourceId: string;
  sortOrder = 0;
  createdAt = new Date();
  lastPlayedAt: Date | null = null;
  isFavorite = false;

  constructor(fields: InitialFields<RadioStation, 'url' | 'title' | 'sourceType' | 'sourceId'>) {
    this.url = fields.url;
    this.title = fields.title;
    this.sourceType = fields.sourceType;
    this.sourceId = fields.sourceId;
    setFields<RadioStation>(this, fields);
  }

  get uniqueKey(): string {
    return TrackKey.formatGroup(this.sourceType, this.sourceId);
  }

  /** Some rooms can be reached by two numbers, but each host has one room. */
  isSameRoom({ sourceType, sourceId, hostUid }: Pick<RadioStation, 'sourceType' | 'sourceId' | 'hostUid'>): boolean {
    const isSameHost = !!hostUid && hostUid === this.hostUid;
    return sourceType === this.sourceType && (sourceId === this.sourceId || isSameHost);
  }

  toString(): string {
    const { id, title, sourceType, sourceId } = this;
    return `RadioStation(id: ${id}, title: ${title}, sourceType: ${sourceType}, sourceId: ${sourceId})`;
  }
}
