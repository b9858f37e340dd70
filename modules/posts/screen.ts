// «Посты»: what is written for publication, and who lets it out.
import type { StillCurrent } from "../../contracts/globals/shell";
import type { PostRecord, PostStatus, PostsReply } from "../../contracts/posts";
import { defineScreen } from "../../lib/define-entry";
import { paintCount } from "../../lib/dom/count";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { isPostStatus } from "../../lib/domain/post-statuses";
import { exchange, withQuery } from "../../lib/net/api";
import { asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { areSettled } from "../../lib/screen/answer";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createRead } from "../../lib/screen/read";
import { revealSoon } from "../../lib/screen/reveal";
import { boardHtml, emptyBoardHtml } from "./board";
import { createPostEditor } from "./editor";
import { parsePost, parsePosts } from "./record";
import { createPostWrites } from "./writes";

const DECISION_WAITS = "Решение сохранено на устройстве. Ожидает подтверждения сервера";

export default defineScreen({
  routes: ["posts"],
  firstReads: ["/api/posts?city={city}"],
  mount(host) {
    const { postsPage, postsTabs, postsBoard, postsNewBtn, postsNotice } = findElements({
      postsPage: "element",
      postsTabs: "element",
      postsBoard: "element",
      postsNewBtn: "button",
      postsNotice: "element",
    });
    let status: PostStatus | "" = "";
    let opening: object | undefined;
    const mayWrite = () => !isReadOnlyProfile(host.state.profile ?? {});

    const posts = createRead<PostsReply>(host, {
      url() {
        const city = host.city.code();
        return withQuery("/api/posts", { ...(status && { status }), ...(city && city !== "all" && { city }) });
      },
      parse: parsePosts,
      paint,
      notice: () => postsNotice,
      failure: "Не удалось загрузить посты",
      skeletonLines: 3,
    });
    const writes = createPostWrites(host, () => posts.data?.offlineOperations, {
      settled: () => posts.reload(),
      changed: () => posts.data && paint(posts.data),
    });
    const editor = createPostEditor(host, writes, {
      collectionCurrent: () => posts.data?.offlineCurrent,
      saved: () => posts.reload(),
    });

    function paint(data: PostsReply | undefined): void {
      for (const tab of postsTabs.querySelectorAll<HTMLElement>("[data-posts-status]")) {
        tab.ariaSelected = String(tab.dataset.postsStatus === status);
      }
      paintCount(postsTabs.querySelector<HTMLElement>(".posts-tab-badge"), data?.pendingCount ?? 0);
      postsNewBtn.hidden = !mayWrite();
      const view = {
        profile: host.state.profile,
        cityTitle: (code: string) => host.state.cities.find((city) => city.code === code)?.title ?? code,
      };
      const unsaved = writes.unsaved();
      const hasCards = data && data.items.length + unsaved.length > 0;
      const board = hasCards ? boardHtml(data.items, unsaved, view) : data && emptyBoardHtml(status, mayWrite());
      patch(postsBoard, board ?? html``);
    }

    function choose(next: string): void {
      status = isPostStatus(next) ? next : "";
      paint(posts.data);
      void posts.load();
    }

    function postOf(id: string): PostRecord | undefined {
      return posts.data?.items.find((post) => post.id === id);
    }

    /** As it is now: the card may be older than a colleague's change, and the server's post than one that has just been made here. */
    async function read(id: string): Promise<PostRecord | undefined> {
      await areSettled(host, { entityKey: id });
      const path = `/api/posts/${encodeURIComponent(id)}`;
      const { response, reply } = await exchange(host.transport, path, { cache: "no-store" });
      if (response.status === 404) return undefined;
      if (!response.ok || reply.ok !== true) throw new Error(reply.error ?? "Пост не найден");
      return parsePost(reply.post);
    }

    /** Of two posts that are opened in a row the later press counts, or a late reply would replace what is being typed. */
    function beginOpening(): StillCurrent {
      const own = {};
      const isSameView = host.capture();
      opening = own;
      return () => opening === own && isSameView();
    }

    async function edit(id: string): Promise<void> {
      const isCurrent = beginOpening();
      const post = await read(id);
      if (!post) throw new Error("Пост не найден");
      if (isCurrent()) editor.open({ post });
    }

    function write(): void {
      beginOpening();
      editor.open();
    }

    const unsavedOf = (key: string) => writes.unsaved().find((write) => write.key === key);

    /** Of a post that was decided meanwhile it becomes a copy, and of a deleted one a new post. */
    async function reopen(key: string): Promise<void> {
      const isCurrent = beginOpening();
      const unsaved = unsavedOf(key);
      const id = asText(unsaved?.body.id);
      const post = id ? await read(id) : undefined;
      const isCopy = post?.status === "approved" || post?.status === "rejected";
      if (unsaved && isCurrent()) editor.open({ unsaved, post, isCopy });
    }

    const meansToDelete = (title: string) =>
      host.confirm(`Удалить пост «${title || "Без заголовка"}»? Это действие необратимо.`);

    async function forget(key: string): Promise<void> {
      const unsaved = unsavedOf(key);
      if (unsaved && (await meansToDelete(asText(unsaved.body.title)))) await writes.release(unsaved);
    }

    async function approve(post: PostRecord, control: Element): Promise<void> {
      if (!(await host.confirm(`Согласовать пост «${post.title || "Без заголовка"}»?`))) return;
      const change = { action: "decide", operation: "approve", body: { status: "approved", note: "" } } as const;
      const texts = { waits: DECISION_WAITS, done: "Пост согласован — автор уведомлён" };
      await writes.act(post, change, texts, control);
    }

    async function reject(post: PostRecord, control: Element): Promise<void> {
      await host.prompt({
        title: `Отклонить пост «${post.title || "Без заголовка"}»`,
        label: "Причина отклонения — автор её увидит",
        placeholder: "Что переделать?",
        okText: "Отклонить",
        multiline: true,
        async send(note) {
          const change = { action: "decide", operation: "reject", body: { status: "rejected", note } } as const;
          const texts = { waits: DECISION_WAITS, done: "Пост отклонён — автор уведомлён" };
          const isThrough = await writes.act(postOf(post.id) ?? post, change, texts, control);
          // Or a colleague has decided meanwhile.
          return isThrough || postOf(post.id)?.status !== post.status;
        },
      });
    }

    async function decide(id: string, decision: string, control: Element): Promise<void> {
      const post = postOf(id);
      if (post) await (decision === "approved" ? approve : reject)(post, control);
    }

    async function remove(id: string, control: Element): Promise<void> {
      const post = postOf(id);
      if (!post || !(await meansToDelete(post.title))) return;
      const texts = { waits: "Удаление сохранено на устройстве. Ожидает подтверждения сервера", done: "Пост удалён" };
      await writes.act(post, { action: "delete", operation: "delete" }, texts, control);
    }

    async function submit(id: string, control: Element): Promise<void> {
      const post = postOf(id);
      const texts = { waits: "Отправка ожидает подключения", done: "Отправлено на согласование" };
      if (post) await writes.act(post, { action: "submit", operation: "submit" }, texts, control);
    }

    bindLook(postsPage, host.signal);
    bindActions(host, postsPage, {
      click: {
        "posts-status": choose,
        "posts-showall": () => choose(""),
        "post-new": write,
        "post-edit": edit,
        "post-view": edit,
        "post-reopen": reopen,
        "post-forget": forget,
        "post-submit": submit,
        "post-del": remove,
        "post-decide": (decision, control) => decide(control.dataset.id ?? "", decision, control),
      },
    });

    return {
      open: posts.load,
      reload: posts.refresh,
      liveCity: () => "",
      selection: () => status,
      mayLeave: () => editor.dismiss(),
      async reveal({ id }) {
        const find = () => postsBoard.querySelector(`[data-post-id="${CSS.escape(String(id))}"]`);
        if (!find() && status) choose("");
        return revealSoon(find);
      },
    };
  },
});
