/*
 * Holds the wording, tone and icon of each post status, and tells whether a text is one of them.
 */
import type { PostStatus } from "../../contracts/posts";
import type { Tone } from "../screen/look/tone";

/**
 * `label` speaks of one post, `list` of many. The `Record` type makes a new status without an
 * entry fail to compile.
 */
export const POST_STATUS_META: Record<PostStatus, { label: string; list: string; tone: Tone; icon: string }> = {
  draft: { label: "Черновик", list: "Черновики", tone: "muted", icon: "pencil" },
  pending: { label: "На согласовании", list: "На согласовании", tone: "warn", icon: "clock" },
  approved: { label: "Согласован", list: "Согласованные", tone: "good", icon: "check" },
  rejected: { label: "Отклонён", list: "Отклонённые", tone: "bad", icon: "x" },
};

export const isPostStatus = (value: string): value is PostStatus => value in POST_STATUS_META;
