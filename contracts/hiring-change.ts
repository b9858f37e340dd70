/** The notice of one change of hiring data. Listeners get it with `remote`, true when another tab sent it. */
export interface HiringChangeSignal {
  id: string;
  tabId: string;
  source: string;
  city: string;
  /** "leads", "interviews", "candidates", "plans", "employees". */
  resources: string[];
  action: string;
  resourceId: string;
  at: number;
}

export interface HiringChange {
  source?: string;
  city?: string | null;
  resources?: string | readonly (string | null)[];
  action?: string;
  resourceId?: string | number;
}
