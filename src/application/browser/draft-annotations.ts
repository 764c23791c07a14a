/** What the user points out on a page goes with the message that they are writing. */
import {
  describePageElement,
  type PageElement,
  pageElementFileName,
  samePageElement,
} from '../../domain/browser/page-elements.ts';
import type { AttachedElement } from '../../domain/chats/chat-records.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { type Draft, draftKeyOf } from '../chats/draft-store.ts';
import { pageElementMarkdown } from '../chats/sending/page-element-markdown.ts';
import type { FileActions } from '../files/file-actions.ts';

interface DraftAnnotationsDeps extends Pick<ControllerDeps, 'store' | 'drafts'> {
  readonly fileActions: FileActions;
}

export class DraftAnnotations {
  readonly #deps: DraftAnnotationsDeps;

  constructor(deps: DraftAnnotationsDeps) {
    this.#deps = deps;
  }

  pageElementsInDraft(): readonly AttachedElement[] {
    const { drafts } = this.#deps;
    return elementsOf(drafts.get(this.#draftKey()));
  }

  /** Takes an element back that the message has already. */
  async togglePageElement(element: PageElement): Promise<'added' | 'removed' | 'failed'> {
    const { drafts, fileActions } = this.#deps;
    const key = this.#draftKey();
    if (elementsOf(drafts.get(key)).some(other => samePageElement(other, element))) {
      drafts.set(key, ({ attachments }) => ({
        attachments: attachments.filter(
          other => !other.element || !samePageElement(other.element, element),
        ),
      }));
      return 'removed';
    }
    const text = pageElementMarkdown(element);
    const file = new File([text], pageElementFileName(element), { type: 'text/markdown' });
    const attached = await fileActions.attachFiles([file]);
    if (attached.length === 0) return 'failed';
    const description = describePageElement(element);
    drafts.attach(
      key,
      attached.map(attachment => ({ ...attachment, element: description })),
    );
    return 'added';
  }

  /** Answers whether the message has taken the picture. */
  async addAnnotation(picture: File): Promise<boolean> {
    const { drafts, fileActions } = this.#deps;
    const key = this.#draftKey();
    const attached = await fileActions.attachFiles([picture]);
    drafts.attach(key, attached);
    return attached.length > 0;
  }

  #draftKey(): string {
    return draftKeyOf(this.#deps.store.get().activeChatId);
  }
}

function elementsOf({ attachments }: Draft): readonly AttachedElement[] {
  return attachments.flatMap(({ element }) => element ?? []);
}
