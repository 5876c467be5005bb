const ON_GITHUB = /^(?:github:|.*[/@]github\.com[/:])?([\w-]+\/[\w.-]+?)(?:\.git)?\/?$/;

/** "owner/name", from any of npm's ways to name a package's repository. Null when it has none on GitHub. */
export function repositoryOf(manifest: {
  readonly name: string;
  readonly repository?: string | { readonly url: string };
}): string | null {
  const { repository = '' } = manifest;
  return ON_GITHUB.exec(typeof repository === 'string' ? repository : repository.url)?.[1] ?? null;
}
