import type { Http, HttpRequest } from '../src/platform/http';
import { YoutubeHarvest } from '../src/youtube_harvest/youtube-harvest';

/** Scripts responses in formats that the stand-in lacks. `answer` returns a body, or only a status code. */
export function scriptedHarvest(answer: (request: HttpRequest) => object | string | number): YoutubeHarvest {
  const text = async (request: HttpRequest) => {
    const body = answer(request);
    if (typeof body === 'number') return { status: body, body: '' };
    return { status: 200, body: typeof body === 'string' ? body : JSON.stringify(body) };
  };
  return new YoutubeHarvest({ text } as unknown as Http);
}
