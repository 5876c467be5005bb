import { Logger } from '../../../core/logging/logger';
import { thumbnailUrl } from '../../../youtube_harvest/reverse_engineering/youtube-config';
import type { Video } from '../../../youtube_harvest/videos/video';
import type { YoutubeHarvest } from '../../../youtube_harvest/youtube-harvest';
import { VideoComment, VideoDetail } from '../../models/video-detail';

const log = new Logger('YouTubeSource');

/** Leaves out comments and the channel's picture if they can't be loaded. */
export async function describeVideo(harvest: YoutubeHarvest, video: Video): Promise<VideoDetail> {
  const [comments, avatarUrl] = await Promise.all([
    orElse([], harvest.videos.getComments(video)),
    video.channelAvatarUrl ?? orElse(null, findAvatar(harvest, video.channelId)),
  ]);
  return new VideoDetail({
    title: video.title,
    description: video.description,
    coverUrl: thumbnailUrl(video.id),
    ownerName: video.author,
    ownerFace: avatarUrl ?? '',
    channelId: video.channelId,
    viewCount: video.viewCount,
    likeCount: video.likeCount,
    publishDate: video.publishDate ?? undefined,
    duration: Math.trunc((video.durationMs ?? 0) / 1000),
    hotComments: comments.map(
      ({ content, author, authorAvatarUrl, likeCount }) =>
        new VideoComment({ content, memberName: author, memberAvatar: authorAvatarUrl ?? '', likeCount }),
    ),
  });
}

async function findAvatar(harvest: YoutubeHarvest, channelId: string): Promise<string | null> {
  return (await harvest.channels.get(channelId)).avatarUrl;
}

async function orElse<T>(fallback: T, request: Promise<T>): Promise<T> {
  try {
    return await request;
  } catch (error) {
    log.warning(`Some details are missing: ${error}`);
    return fallback;
  }
}
