import { provider } from '../../state/provider';
import type { Stream } from '../../state/stream';
import { changeRecord } from '../database/change-record';
import type { Collection, Query } from '../database/collection';
import type { Database } from '../database/database';
import { watchDatabase } from '../database/database-provider';
import { radioStationSchema } from '../database/schemas/radio-station-schema';
import type { RadioStation } from '../models/radio-station';

const inOrder: Query = { orderBy: 'sortOrder, id' };

export const radioRepositoryProvider = provider('radioRepository', (ref) => new RadioRepository(watchDatabase(ref)));

export class RadioRepository {
  readonly #db: Database;
  readonly #stations: Collection<RadioStation>;

  constructor(db: Database) {
    this.#db = db;
    this.#stations = db.collection(radioStationSchema);
  }

  getAll(): Promise<RadioStation[]> {
    return this.#stations.query(inOrder);
  }

  watchAll(): Stream<RadioStation[]> {
    return this.#stations.watch(inOrder);
  }

  getById(id: number): Promise<RadioStation | null> {
    return this.#stations.get(id);
  }

  /** The station of a Bilibili live room. */
  getBySourceId(roomId: string): Promise<RadioStation | null> {
    return this.#stations.first({ where: "sourceType = 'bilibili' AND sourceId = ?", parameters: [roomId] });
  }

  async exists(roomId: string): Promise<boolean> {
    return (await this.getBySourceId(roomId)) !== null;
  }

  async getNextSortOrder(): Promise<number> {
    const last = await this.#stations.first({ orderBy: 'sortOrder DESC' });
    return last ? last.sortOrder + 1 : 0;
  }

  /** Answers the station's id. Fails when another station has its address. */
  save(station: RadioStation): Promise<number> {
    return this.#stations.put(station);
  }

  /** Answers their ids in order. Fails, and stores none, when one has the address of another. */
  saveAll(stations: readonly RadioStation[]): Promise<number[]> {
    return this.#stations.putMany(stations);
  }

  /** Saves them behind the last station, each room once, and none that is a station by now. Answers the saved ones. */
  append(stations: readonly RadioStation[]): Promise<RadioStation[]> {
    return this.#db.writeTxn(async (tx) => {
      const repository = new RadioRepository(tx);
      const known = await repository.getAll();
      const added: RadioStation[] = [];
      for (const station of stations) {
        if (![...known, ...added].some((other) => other.isSameRoom(station))) added.push(station);
      }
      const firstPlace = await repository.getNextSortOrder();
      for (const [index, station] of added.entries()) station.sortOrder = firstPlace + index;
      await repository.saveAll(added);
      return added;
    });
  }

  /** Whether there was one. */
  delete(id: number): Promise<boolean> {
    return this.#stations.delete(id);
  }

  /** Stations that are not named keep their place number. */
  async reorder(ids: readonly number[]): Promise<void> {
    const places = new Map(ids.map((id, place) => [id, place]));
    await this.#db.writeTxn(async (tx) => {
      const collection = tx.collection(radioStationSchema);
      const stations = await collection.getMany([...places.keys()]);
      for (const station of stations) station.sortOrder = places.get(station.id) ?? station.sortOrder;
      await collection.putMany(stations);
    });
  }

  /** Changes what is stored at that moment, so that no other change is undone. False without such a station. */
  update(id: number, change: (station: RadioStation) => void): Promise<boolean> {
    return changeRecord(this.#db, radioStationSchema, { where: 'id = ?', parameters: [id] }, change);
  }

  async updateLastPlayed(id: number): Promise<void> {
    await this.update(id, (station) => {
      station.lastPlayedAt = this.#db.now();
    });
  }
}
