// Runs before each file of module tests. The files that one browser page runs in turn share its storage.
localStorage.clear();
sessionStorage.clear();
