import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';

/** Linux counts in hundredths of a second. */
const TICK_MS = 10;

/** How much of one core a process and all below it take during a while, in percent. Only Linux tells. */
export async function processorShare(rootId: number, duringMs: number): Promise<number> {
  const [ticksBefore, startMs] = [ticksOfFamily(rootId), performance.now()];
  await setTimeout(duringMs);
  return (100 * TICK_MS * (ticksOfFamily(rootId) - ticksBefore)) / (performance.now() - startMs);
}

interface Usage {
  readonly id: number;
  readonly parentId: number;
  /** With those of its children that have ended. */
  readonly ticks: number;
}

function ticksOfFamily(rootId: number): number {
  const all = readdirSync('/proc').flatMap((name) => (/^\d+$/.test(name) ? usageOf(Number(name)) : []));
  const sum = (members: readonly Usage[]): number =>
    members.reduce((total, { id, ticks }) => total + ticks + sum(all.filter(({ parentId }) => parentId === id)), 0);
  return sum(all.filter(({ id }) => id === rootId));
}

function usageOf(id: number): Usage | [] {
  try {
    const line = readFileSync(`/proc/${id}/stat`, 'utf8');
    // The name before them may hold spaces and brackets.
    const fields = line.slice(line.lastIndexOf(')') + 2).split(' ');
    const ticks = fields.slice(11, 15).reduce((total, field) => total + Number(field), 0);
    return { id, parentId: Number(fields[1]), ticks };
  } catch {
    // It has ended since the list was read.
    return [];
  }
}
