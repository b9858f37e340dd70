/*
 * Serves the posts: list, read, photo, save, submit, decide and delete. A post goes from draft to
 * pending, or is saved as pending at once, and from there to approved or rejected; after that it
 * can be deleted but not edited. A route first finds its post or city, then checks the rights that
 * depend on the post, then changes the stored record in place. Those changes run through touch,
 * which records them and raises the revision that queued offline operations are compared with. The
 * notice to those who decide is raised and settled along with the status.
 */
import type { PostReply, PostsReply } from "../../contracts/posts";
import { canApproveBonus } from "../../lib/domain/approval-rights";
import type { AuditAction } from "../../lib/domain/audit/actions";
import { asRecord, asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readChoice, readText } from "../ground/fields";
import { fileResponse, MEGABYTE, PICTURE_TYPES, readUpload, storeFile, type Upload } from "../ground/files";
import { type Body, Refusal } from "../ground/http";
import { notify, settleNotice } from "../ground/notifications";
import { leaseOf } from "../ground/offline/leases";
import type { Operation } from "../ground/offline/operation";
import { profileOf } from "../ground/profile";
import { newId } from "../ground/records";
import {
  cityByCode,
  decidesProposals,
  demand,
  isManagement,
  isSignedIn,
  ownCity,
  seesCity,
  visibleCities,
} from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { type FoundPost, type Post, postBaseline, postEntity, postRecord, postsOf, postTrail } from "./records";

const STATUSES = ["draft", "pending", "approved", "rejected"] as const;
/**
 * The refusal in readPhotos spells this number out, so the two change together.
 */
const MOST_PHOTOS = 10;
const PHOTO_RULES = {
  maxBytes: 6 * MEGABYTE,
  only: { types: [...PICTURE_TYPES, "image/gif"], refusal: "К посту можно приложить фото JPEG, PNG, WebP или GIF" },
};

/**
 * One key for each post. The notice is raised under it and settled under it after a decision, a
 * deletion or a save as draft, so both sides must build it here.
 */
const pendingKey = ({ id }: Post) => `post-pending-${id}`;
/**
 * The author is kept as an id and a name, not as the account, so the ids are compared.
 */
const isMine = ({ account }: Call, { author }: Post) => author.id === account.id;

/**
 * Reads the id from the call's input, which lets the routes with `:id` in the path and a save with
 * `id` in its body share it.
 */
function findPost({ world, input }: Call): FoundPost {
  const record = postsOf(world).find(({ id }) => id === asText(input.id));
  if (!record) throw new Refusal(404, "Пост не найден");
  return { city: record.city, record };
}

/** The city that a post is written for; null for all of them. */
function chosenCity(call: Call): City | null {
  const code = asText(call.input.city);
  return code && code !== "all" ? ownCity(call, code) : null;
}

/** "all", or nothing, is every city that the caller sees. */
function askedCity({ world, input }: Call): { city: City | null } {
  const code = asText(input.city);
  return { city: code && code !== "all" ? cityByCode(world, code) : null };
}

function listPosts(call: Call, { city }: { city: City | null }): PostsReply {
  const { world, account, input } = call;
  const status = input.status ? readChoice(input.status, "Статус", STATUSES) : undefined;
  // With a city: its own posts and the common ones. Without: the common ones and those of the
  // cities this account sees. Of the five seeded posts the first city gets four; `status=draft`
  // then leaves one item, and `pendingCount` is still 1.
  const posts = postsOf(world).filter((post) =>
    city ? !post.city || post.city === city : !post.city || seesCity(account, post.city),
  );
  const items = posts.filter((post) => !status || post.status === status);
  // Posts are stored oldest first and shown newest first. `map` has made a new array, so `reverse`
  // does not turn the stored one around.
  return {
    ok: true,
    items: items.map(postRecord).reverse(),
    pendingCount: posts.filter((post) => post.status === "pending").length,
    offlineCurrent: {},
    offlineOperations: leaseOf(call, city ?? "all"),
    offlineCityCapabilities: [
      leaseOf(call, "all"),
      ...visibleCities(world, account).map((each) => leaseOf(call, each)),
    ],
  };
}

/**
 * Undefined means that no list was sent, which an edit treats differently from an empty one. The
 * number is checked before any picture is read.
 */
async function readPhotos({ input }: Call): Promise<Upload[] | undefined> {
  if (!Array.isArray(input.photos)) return undefined;
  if (input.photos.length > MOST_PHOTOS) throw new Refusal(422, "К посту можно приложить не больше 10 фото");
  return Promise.all(input.photos.map((photo, place) => readUpload(`photo-${place + 1}`, photo, PHOTO_RULES)));
}

/** As the board offers it: a city that somebody has only for a while makes nobody a regional manager. */
const mayDecide = ({ world, account }: Call) => canApproveBonus(profileOf(world, account));

/** The author and those who approve may change and delete a post. */
function demandHand(call: Call, { record }: FoundPost): void {
  demand(isMine(call, record) || mayDecide(call));
}

/** Not 403: no right was withdrawn, and the device may keep its saved reads. */
function demandStatus({ status }: Post, allowed: readonly Post["status"][], message: string): void {
  if (!allowed.includes(status)) throw new Refusal(422, message);
}

/**
 * A post may have a text and no title, so the notice has words of its own for that case.
 */
function announcePending(call: Call, post: Post): void {
  notify(call, {
    kind: "post",
    template: "post_pending",
    values: { title: post.title || "Без заголовка", author: post.author.fullName },
    city: post.city,
    route: "posts",
    entityId: pendingKey(post),
    audience: decidesProposals,
    key: pendingKey(post),
  });
}

/**
 * `change` must do all its writing inside the callback, where the trail can compare before and
 * after. If the trail reports no change, the revision and `updatedAt` stay, and a device's saved
 * baseline still fits.
 */
function touch(call: Call, found: FoundPost, action: AuditAction, change: () => void): void {
  const { record } = found;
  const isChanged = postTrail.changed(call, found, { action }, change);
  if (isChanged) Object.assign(record, { revision: record.revision + 1, updatedAt: call.world.now() });
}

function readPost(call: Call) {
  // Trimmed before the check below, so a title and a text of nothing but spaces count as empty.
  const title = readText(call.input.title, "Заголовок", 200).trim();
  const body = readText(call.input.body, "Текст", 10_000).trim();
  if (!title && !body) throw new Refusal(400, "Пост пустой — добавь текст");
  // Only a literal `true` submits; the string "true" gives a draft.
  return { title, body, city: chosenCity(call), status: call.input.submit === true ? "pending" : "draft" } as const;
}

function createPost(call: Call, photos: Upload[] = []): Post {
  const { world, account } = call;
  const now = world.now();
  // readPost comes first in the literal, so an empty post or a refused city stops the call before
  // an id is taken or a photo stored.
  const post: Post = {
    ...readPost(call),
    id: newId(world),
    photos: photos.map((photo) => storeFile(world, photo)),
    author: { id: account.id, fullName: account.fullName },
    createdAt: now,
    updatedAt: now,
    revision: 1,
  };
  // Added at the end to keep the oldest-first order that listPosts turns around.
  postsOf(world).push(post);
  postTrail.created(call, { city: post.city, record: post }, { action: "post.create" });
  return post;
}

function editPost(call: Call, found: FoundPost, photos?: Upload[]): Post {
  const { record } = found;
  demandHand(call, found);
  demandStatus(record, ["draft", "pending"], "По этому посту уже есть решение. Создай исправленную копию");
  // Read before touch, so a refused field leaves the record as it was.
  const fields = readPost(call);
  touch(call, found, "post.update", () => {
    // The fields include the city and the status. A pending post saved without `submit` therefore
    // goes back to draft, and the save route then settles its notice.
    Object.assign(record, fields);
    // An empty array is truthy and clears the photos; undefined keeps them.
    if (photos) record.photos = photos.map((photo) => storeFile(call.world, photo));
  });
  return record;
}

/**
 * No record means that the save makes a new post.
 */
type Upserted = { city: City | null; record?: Post };

/** With an `id` it is a change of that post. */
function findUpserted(call: Call): Upserted {
  return call.input.id ? findPost(call) : { city: chosenCity(call) };
}

/**
 * Taken from the body, because a new post has no record to ask. For an edit this is the city the
 * post is to have, which may differ from the stored one.
 */
const chosenScope = (_found: unknown, { input }: Call) => asText(input.city) || "all";
/**
 * Reads the status before the route has validated it, just to pick the offline operation: approve,
 * reject, or neither for other words.
 */
const decisionOf = ({ status }: Body) => asText(status);

const upsert = { name: "posts.upsert", conflictCode: postEntity.conflictCode, city: chosenScope };
/**
 * Two queued forms of one save under one name, told apart by `id`. With it, the stored post's
 * baseline is compared. Without it there is nothing to compare, and the key names a list, as in
 * "posts:severogorsk", instead of a post.
 */
const upserts: Operation<Upserted>[] = [
  {
    ...upsert,
    when: ({ id }) => id !== undefined,
    entityKey: ({ record }) => record?.id ?? "",
    baseline: ({ record }) => record && postBaseline(record),
    lastChange: ({ record }, call) => postTrail.lastChange(call, record?.id ?? ""),
  },
  { ...upsert, entityKey: () => /^posts:/, baseline: null, created: ({ post }) => asRecord(post)._offlineCurrent },
];

/**
 * `who` is the first, coarse check of rights. What depends on the particular post, such as its
 * author or status, is checked inside `apply`.
 */
export const routes = [
  read("GET /api/posts", { who: isManagement, find: askedCity, reply: listPosts }),
  read("GET /api/posts/:id", {
    who: isManagement,
    find: findPost,
    reply: (_call, { record }): PostReply => ({ ok: true, post: postRecord(record) }),
  }),
  read("GET /api/posts/:id/photo", {
    who: isManagement,
    find: findPost,
    reply({ input }, { record }) {
      // No `i` means the first photo. An index past the end, or one that is no number, finds
      // nothing and gives the 404 below.
      const photo = record.photos[Number(input.i ?? 0)];
      if (!photo) throw new Refusal(404, "Фото не найдено");
      return fileResponse(photo);
    },
  }),
  write("POST /api/posts", {
    who: isManagement,
    find: findUpserted,
    prepare: readPhotos,
    apply(call, { city, record }, photos) {
      const post = record ? editPost(call, { city, record }, photos) : createPost(call, photos);
      // Runs after edits as well as new posts: one that is still pending is announced again under
      // the same key, and one that became a draft withdraws its notice.
      if (post.status === "pending") announcePending(call, post);
      else settleNotice(call.world, pendingKey(post));
      return { ok: true, post: postRecord(post) };
    },
    offline: upserts,
  }),
  write("POST /api/posts/:id/submit", {
    who: isManagement,
    find: findPost,
    apply(call, found) {
      const { record } = found;
      // Stricter than an edit: those who approve may change somebody else's draft but not submit
      // it.
      demand(isMine(call, record), "Отправить на согласование может только автор");
      demandStatus(record, ["draft"], "Пост уже отправлен на согласование");
      touch(call, found, "post.submit", () => {
        record.status = "pending";
      });
      announcePending(call, record);
      return { ok: true, post: postRecord(record) };
    },
    offline: { ...postEntity, name: "posts.submit" },
  }),
  write("POST /api/posts/:id/decide", {
    who: decidesProposals,
    find: findPost,
    apply(call, found) {
      const { record } = found;
      // `who` has let the caller in by decidesProposals; this second check goes by the profile.
      demand(mayDecide(call));
      const status = readChoice(call.input.status, "Решение", ["approved", "rejected"]);
      const note = readText(call.input.note, "Причина", 1000).trim();
      // Asked after the rights and before the status, so authors who may decide get this answer
      // for their own post in any status.
      if (isMine(call, record)) throw new Refusal(422, "Свой пост согласует другой руководитель");
      demandStatus(record, ["pending"], "Пост сейчас не на согласовании");
      touch(call, found, status === "approved" ? "post.approve" : "post.reject", () => {
        record.status = status;
        // Written in the same callback as the status, so the trail records the decision and its
        // note as one change.
        record.decision = { byName: call.account.fullName, at: call.world.now(), note };
      });
      settleNotice(call.world, pendingKey(record));
      // Goes to the author alone, by `to`; the audience is wide because an author need not be one
      // who decides. The text is the name, then a colon and the note, or just the name when the
      // note is empty.
      notify(call, {
        kind: "post",
        template: `post_${status}`,
        values: {
          title: record.title || "Без заголовка",
          decision: [call.account.fullName, note].filter(Boolean).join(": "),
        },
        city: record.city,
        route: "posts",
        entityId: `post-decided-${record.id}-${status}`,
        audience: isSignedIn,
        to: { id: record.author.id },
      });
      return { ok: true, post: postRecord(record) };
    },
    offline: [
      { ...postEntity, name: "posts.approve", when: (body) => decisionOf(body) === "approved" },
      { ...postEntity, name: "posts.reject", when: (body) => decisionOf(body) === "rejected" },
    ],
  }),
  write("POST /api/posts/:id/delete", {
    who: isManagement,
    find: findPost,
    apply(call, found) {
      const { record } = found;
      demandHand(call, found);
      const posts = postsOf(call.world);
      // findPost took the record from this same array, so `indexOf` finds it. With -1 `splice`
      // would drop the last post instead.
      posts.splice(posts.indexOf(record), 1);
      postTrail.removed(call, found, { action: "post.delete" });
      // Done whatever the status was; otherwise a pending post would leave a notice that leads to
      // nothing.
      settleNotice(call.world, pendingKey(record));
      return { ok: true };
    },
    offline: { ...postEntity, name: "posts.delete" },
  }),
];
