import { parentPort, workerData } from 'node:worker_threads';
import { folderSize } from './folder-size';
import type { Job } from './job';

/** Every job that a worker thread can be asked for. */
const jobs: Readonly<Record<string, Job>> = { folderSize };

const port = parentPort;
if (!port) throw new Error('Jobs run on worker threads');

const { name, parameters } = workerData as { name: string; parameters: unknown };
const job = Object.hasOwn(jobs, name) ? jobs[name] : undefined;
if (!job) throw new Error(`There is no job named ${name}`);

const cancellation = new AbortController();
port.once('message', () => cancellation.abort());
port.unref();

const report = (message: unknown) => port.postMessage({ message });
port.postMessage({ result: await job(parameters, { signal: cancellation.signal, report }) });
