import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { UserMessage } from '../../src/domain/chats/chat-records.ts';
import { Store } from '../../src/main/services/store/store.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { chat, question } from '../../test/support/records/chat-records.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const CHATS = 5000;
const MESSAGES = 200_000;
const SEARCHES = 15;
const VOCABULARY = Array.from({ length: 3000 }, () => Math.random().toString(36).slice(2, 9));

/** A word that the newest chats are full of. */
export const searchFrequent = searchFor('часто', 'a frequent word');

/** A word for which every message has to be read. */
export const searchRare = searchFor('редко', 'a rare word');

function searchFor(word: string, name: string): Benchmark {
  return {
    name: `search for ${name} in 200,000 messages`,
    reference: 'one plain statement that reads their texts',
    async measure() {
      using folder = disposableFolder();
      const store = new Store(folder.path);
      fillWithMessages(store);
      const database = new DatabaseSync(join(folder.path, 'verdal.sqlite'));
      const scan = database.prepare('SELECT count(*) FROM messages_search WHERE text LIKE ?');
      const samples: Sample[] = [];
      for (let run = 0; run < SEARCHES; run += 1) {
        const ours = await timeOf(async () => store.searchMessages(word.toUpperCase()));
        samples.push({ ours, reference: await timeOf(async () => scan.get(`%${word}%`)) });
      }
      database.close();
      store.close();
      return samples;
    },
  };
}

/** Chats are of every length, as people's are. */
export function fillWithMessages(store: Store): void {
  const conversations = Array.from({ length: CHATS }, (): UserMessage[] => []);
  for (let number = 0; number < MESSAGES; number += 1) {
    const place = Math.floor(Math.random() ** 2 * CHATS);
    conversations[place]?.push(question(String(number), textOf(number)));
  }
  store.atomic(() => {
    for (const [number, messages] of conversations.entries()) {
      const id = String(number);
      store.putChat(chat(id, { updatedAt: Math.random() * 1e12 }), null);
      store.replaceMessages(id, messages);
    }
  });
}

function textOf(number: number): string {
  const words = Array.from({ length: 10 + (number % 100) }, () => {
    return VOCABULARY[Math.floor(Math.random() * VOCABULARY.length)];
  });
  if (number % 5 === 0) words.push('Часто');
  if (number % 10_000 === 0) words.push('Редко');
  return words.join(' ');
}
