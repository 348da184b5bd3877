export interface NoticeInventory {
  generation: {
    script_packages: number;
    native_packages: number;
    native_target: string;
    toolchain_entries: number;
    unique_notice_texts: number;
    packages_without_local_notice_text: number;
  };
  /** By the SHA-256 of their file. */
  notice_texts: Record<string, string>;
  package_notices: {
    ecosystem: string;
    name: string;
    version: string;
    license: string;
    source: string;
    notice_ids: string[];
    notice_status: string;
  }[];
}

const SHORT_ID = 12;

export function formatThirdPartyNotices({ generation, package_notices, notice_texts }: NoticeInventory): string {
  return [
    'Third-party software notices',
    '',
    `Scope: ${generation.script_packages} Android-compatible non-development packages of the script lockfile, ${generation.native_packages} native packages built for ${generation.native_target}, and ${generation.toolchain_entries} standard-library entries of a native toolchain.`,
    `The inventory contains ${generation.unique_notice_texts} unique notice texts. ${generation.packages_without_local_notice_text} packages have no readable notice text available in this checkout and are identified below.`,
    'This local inventory does not cover the library packages that the Android build tools fetch, the WHO ICD-11 Classification Software, or other separately shipped runtimes. Review those items before release.',
    '',
    'PACKAGE INVENTORY',
    ...package_notices.flatMap(({ ecosystem, name, version, license, source, notice_ids, notice_status }) => [
      `${ecosystem}: ${name}@${version} — declared ${license}`,
      `Source: ${source}`,
      notice_ids.length > 0
        ? `Bundled notice text: ${notice_ids.map((id) => id.slice(0, SHORT_ID)).join(', ')}`
        : `NOTICE TEXT NOT FOUND LOCALLY: ${notice_status}`,
    ]),
    '',
    'BUNDLED LICENSE AND NOTICE TEXTS',
    ...Object.keys(notice_texts)
      .sort()
      .flatMap((id) => ['', `Notice ${id}:`, notice_texts[id]]),
  ].join('\n');
}

/** The inventory holds several hundred kilobytes, so it is loaded only when somebody asks for it. */
export const loadThirdPartyNotices = async (): Promise<string> =>
  formatThirdPartyNotices((await import('./noticeInventory.generated.json')).default as NoticeInventory);
