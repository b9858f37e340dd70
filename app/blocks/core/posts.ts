import { globals } from "../../../lib/globals";
import { linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf } from "../untyped";

export function startPosts(): void {
  const posts = linkModule({
    name: "TarkelPosts",
    file: "posts",
    load: "use",
    publishReady: true,
    bridge: {
      ...forwardWords(`getState canApproveBonus docsCityTitle currentCity skeletonHtml readJsonSafe escapeHtml showToast
        askPrompt askConfirm`),
      isLiveSyncQuiet: () => globals.liveSyncQuiet,
    },
  });
  exposeUntyped({
    loadPostsModule: posts.load,
    ...operationsOf(posts, {
      effects: `_postPhotoFromFile renderPostShots postAddFiles loadPosts postsUpdatePendingBadge renderPostsBoard
        postsPopulateCity openPostDialog savePost postSubmitById postDecide postDeleteById openPostById postsSetup`,
      rights: "postsCanApprove",
      texts: "postStatusChip",
    }),
  });
}
