import { at, listAt, textAt } from '../common/answer-reader';
import { UnexpectedAnswerException } from '../exceptions/harvest-exception';
import type { YoutubeApi } from '../reverse_engineering/youtube-api';

export interface Channel {
  readonly title: string;
  readonly avatarUrl: string | null;
}

export class ChannelClient {
  readonly #api: YoutubeApi;

  constructor(api: YoutubeApi) {
    this.#api = api;
  }

  async get(channelId: string): Promise<Channel> {
    const answer = await this.#api.call('browse', { browseId: channelId });
    const channel = at(answer, 'metadata', 'channelMetadataRenderer');
    const title = textAt(channel, 'title');
    if (title === null) throw new UnexpectedAnswerException('channel');
    return { title, avatarUrl: textAt(listAt(channel, 'avatar', 'thumbnails').at(-1), 'url') };
  }
}
