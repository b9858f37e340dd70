/*
 * Publishes the offline reads globally, reusing an object already published there.
 */
import { publish } from "../../../lib/publish";
import { createOfflineReads } from "./engine";

publish("TarkelOfflineReads", globalThis.TarkelOfflineReads ?? createOfflineReads());
