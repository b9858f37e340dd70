// PLACEHOLDER
export function startGamificationLive(): void {}
