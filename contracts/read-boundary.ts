/** The server's word that a reply's figures are one consistent observation of its data. */
export interface ReadBoundary {
  version: 1;
  stable: true;
  state: "confirmed";
  /** With `commit` and `clockFrame` it names the observation: replies that agree in all three may be combined. */
  epoch: string;
  commit: number;
  /** 64 hexadecimal digits that name what was read. */
  scope: string;
  startedAt: string;
  completedAt: string;
  /** "UTCminute:" and the minute in which the read both began and ended. */
  clockFrame: string;
  temporalReuse: boolean;
}

/** When the server looked at the stored files that a reply lists. */
export interface FileObservation {
  state: "observed";
  atomicWithDatabase: false;
  startedAt: string;
  completedAt: string;
}
