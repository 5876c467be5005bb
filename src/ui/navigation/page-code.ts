import type { ComponentType } from 'react';

/**
 * The code of a page or of a part of one, loaded when that is first shown or ahead. A page whose code is there appears
 * at once, where React's `lazy` would show a placeholder first.
 */
export class PageCode<Props = object> {
  readonly #import: () => Promise<ComponentType<Props>>;
  #loading: Promise<ComponentType<Props>> | null = null;
  #Page: ComponentType<Props> | null = null;

  constructor(importPage: () => Promise<ComponentType<Props>>) {
    this.#import = importPage;
  }

  /** Null until it is loaded. */
  get Page(): ComponentType<Props> | null {
    return this.#Page;
  }

  load(): Promise<ComponentType<Props>> {
    if (!this.#loading) {
      this.#loading = this.#import().then((Page) => {
        this.#Page = Page;
        return Page;
      });
      // The connection has broken off. Who asks next may be luckier.
      this.#loading.catch(() => {
        this.#loading = null;
      });
    }
    return this.#loading;
  }
}
