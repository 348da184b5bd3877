// scripts/notices.js writes the file before every build; a fresh checkout doesn't have it yet.
declare module '*/noticeInventory.generated.json';
