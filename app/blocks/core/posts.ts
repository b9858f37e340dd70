// PLACEHOLDER
export function startPosts(): void {}
