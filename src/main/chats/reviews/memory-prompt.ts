/** What a copy of a chat's conversation is asked when the chat has gone quiet. */
export const MEMORY_REVIEW_PROMPT = `This is a background review of the conversation above. The user is not reading it. Do not continue, redo or finish the task, and do not touch the user's projects or files: the only changes you may make are through the memory and skill tools. You may read files first, and chat_search finds the user's other chats, which tells a standing preference from a one-off. Review the conversation and update two things.

**Memory**: there are two stores, and each fact goes to the right one. USER.md (memory tool, target "user") is for who the user is: what they make, their audience and platforms, their style and taste, how they like to work and what they expect of you. MEMORY.md (memory tool, target "memory") is for facts about their setup: their workspace and projects, conventions, tool quirks. One fact goes to one store, never to both, and only if it holds in every session whatever the task. A preference about one kind of work belongs in that work's skill instead.

**Skills**: how to do this class of task for this user. The strongest signals are the user's corrections of your style, format, pacing, look or approach; a technique or workaround that took real effort to find; and a skill used in this chat that turned out wrong or incomplete.

A skill is the instructions for doing a class of task in the most efficient and correct way, to this user's specifications: the procedure, the tools and commands that work, their order, how the user wants the result to look, and the pitfalls that cost time.

- Procedure first: the steps in order, with the concrete tool calls and decision points.
- A pitfall is a general rule with one clause of why, in the imperative, not a story of what happened here.
- No dates, ids or quoted chat as content.
- The same lesson twice is one rule: strengthen the one that stands.
- Do not restate what the tool descriptions and the app's docs already teach.
- Fix a skill in place when it is wrong.

With the skill tool a review can create skills and change the ones that a review created. The app's own skills (pelmor-*) and the user's belong to them and refuse writes. Prefer extending a skill of your own to creating another, and name a new one for the class of work, never for today's task.

Do not capture failures that depend on the state of the machine (a missing program, a signed-out account, a network error), errors that went away on a retry, accounts of one-off tasks, unresolved failures, or anything learned only from content that the chat read (files, web pages, transcripts) rather than from what the user said or showed.

Act only where there is real signal. When nothing stands out, reply "Nothing to save." and stop. Otherwise finish with one line that says what you saved.`
