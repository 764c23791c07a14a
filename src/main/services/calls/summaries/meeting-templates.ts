/** What matters in each kind of meeting, and in which order its summary is read. */
import type { DigestSection, MeetingKind } from '../../../../domain/calls/call-digest.ts';

export interface MeetingTemplate {
  readonly lead: string;
  readonly sections: readonly DigestSection[];
  readonly guides: Partial<Record<DigestSection, string>>;
}

/** The model is given all of this as it stands. */
export const MEETING_TEMPLATES: Readonly<Record<MeetingKind, MeetingTemplate>> = {
  general: {
    lead: 'what the call was about and how it ended',
    sections: ['highlights', 'decisions', 'tasks', 'risks', 'questions'],
    guides: {},
  },
  standup: {
    lead: "the team's progress and what blocks it",
    sections: ['highlights', 'tasks', 'risks', 'questions'],
    guides: {
      highlights: 'progress since the last meeting, by person',
      risks: 'blockers',
      tasks: 'what each person does next',
    },
  },
  planning: {
    lead: 'what was planned, for when, and by whom',
    sections: ['decisions', 'tasks', 'risks', 'questions', 'highlights'],
    guides: { decisions: 'scope and priorities agreed', tasks: 'the plan as tasks' },
  },
  client: {
    lead: 'what the client needs and what was promised to them',
    sections: ['decisions', 'tasks', 'questions', 'risks', 'highlights'],
    guides: {
      highlights: "the client's needs and objections",
      tasks: 'commitments to the client first',
    },
  },
  interview: {
    lead: 'who was interviewed, about what, and the main takeaways',
    sections: ['highlights', 'questions', 'tasks'],
    guides: {
      highlights: 'the answers and signals that matter',
      questions: 'what to check or ask next',
    },
  },
  review: {
    lead: 'what was reviewed and the verdict',
    sections: ['decisions', 'risks', 'tasks', 'questions', 'highlights'],
    guides: {
      decisions: 'what was approved or rejected, with the reason',
      risks: 'concerns raised',
    },
  },
  brainstorm: {
    lead: 'the problem and the ideas worth keeping',
    sections: ['highlights', 'decisions', 'tasks', 'questions'],
    guides: { highlights: 'the ideas, grouped' },
  },
};
