import type { Track } from '../../../data/models/track';
import type { Chart } from '../../../providers/charts/ranking-cache';
import { columnsFor } from '../../theme/layout';

export const PLACES_SHOWN = 5;

export interface HomeRankingSourcePlan {
  readonly sourceId: string;
  /** None while the chart is on its way. */
  readonly tracks: readonly Track[];
}

export interface HomeRankingLayoutPlan {
  readonly columnCount: number;
  readonly sources: readonly HomeRankingSourcePlan[];
}

/** A chart has its slot before it comes, so that nothing moves then. One that comes empty or fails gives it up. */
export function buildHomeRankingLayoutPlan(
  sourceOrder: readonly string[],
  charts: ReadonlyMap<string, Chart>,
  maxWidth: number,
): HomeRankingLayoutPlan {
  const sources = sourceOrder
    .filter((sourceId) => charts.get(sourceId)?.tracks.length !== 0)
    .map((sourceId) => ({ sourceId, tracks: charts.get(sourceId)?.tracks.slice(0, PLACES_SHOWN) ?? [] }));
  return { columnCount: columnsFor(maxWidth), sources };
}
