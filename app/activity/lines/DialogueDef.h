#pragma once
#include "app/activity/clues/ClueDef.h"
#include "app/activity/voices/IVoiced.h"
#include "app/making/documents/LibraryHeader.h"

// A conversation as its author wrote it: steps, and links from one to the next.
namespace Quelt::Creator {

// How several people have a conversation.
struct DialogueModes {
  static constexpr const char *EachOwn = "each_own", *OneForAll = "one_for_all", *Vote = "vote", *Host = "host",
                              *Turns = "turns", *Roles = "roles", *Discuss = "discuss", *Agree = "agree";
  static constexpr std::array<std::string_view, 8> All{EachOwn, OneForAll, Vote, Host, Turns, Roles, Discuss, Agree};
};

// A text that is null in a document while it is empty here.
struct TextOrNull {
  static bool Read(std::string& text, const Json& from, JsonRules& rules) {
    return ::KindOf<std::string>().read(&text, from, rules);
  }
  static void Write(const std::string& text, Json& to, JsonRules&) { to = text.empty() ? Json() : Json(text); }
};

struct DialogueSettings {
  static constexpr const char *Bubble = "bubble", *Subtitle = "subtitle";                  // display
  static constexpr const char *AfterVoice = "voice_or_reading", *OnContinue = "continue";  // advance
  static constexpr const char *SkipHeard = "heard", *SkipAll = "all";                      // skipLines
  std::string display = Bubble;
  std::string advance = AfterVoice;  // unless a line says otherwise
  bool history = true;
  bool showHistory = false, showLeave = false;  // buttons of the window
  bool points = true;                           // those of replies count
  bool record = true;                           // for the session's reports
  bool skippable = false;
  std::string skipLines = SkipHeard;
  std::string defaultMode = DialogueModes::EachOwn;
  float pauseDistance = 5;  // metres; who walks further away has a pause
  int pageLetters = 120;    // see DialoguePages
  FIELDS(display, advance, history, showHistory, showLeave, points, record, skippable, skipLines, defaultMode,
         pauseDistance, pageLetters)
};

struct DialogueSpeaker {
  static constexpr const char *Character = "character", *Narrator = "narrator", *Player = "player",
                              *PlayerRole = "playerRole";
  std::string id;
  std::string kind = Character;
  LocText name;
  std::string defaultCharacter;  // of the library, unless a start says otherwise
  FIELDS(id, kind, name, defaultCharacter)

  std::string Name() const;  // never empty
  bool IsPlayer() const { return kind == Player || kind == PlayerRole; }
};

// One thing that is said.
struct DialogueLine : IVoiced {
  static constexpr const char *Neutral = "neutral", *Happy = "happy", *Annoyed = "annoyed", *Thinking = "thinking",
                              *Surprised = "surprised";                                             // mood
  static constexpr const char *AtPlayer = "player", *AtNobody = "nobody", *AtSpeaker = "speaker:";  // looksAt
  std::string speaker;
  std::string mood = Neutral;
  std::string gesture;             // a motion that goes with it
  std::string looksAt = AtPlayer;  // or "speaker:s2"
  std::string advance;             // empty: as the settings say
  LocText text;
  int mark = 0;  // only while it is edited: finds it again among others that move
  FIELDS(speaker, mood, Via<TextOrNull>(gesture), looksAt, Via<TextOrNull>(advance), text, Inherited<IVoiced>(this))
};

struct DialogueCondition {
  static constexpr const char *Variable = "variable", *Outcome = "outcome", *Reply = "reply", *Random = "random";
  std::string kind = Variable;
  std::string variable, op = "=", value;
  std::string dialogue, outcome;  // of which dialogue (empty: this one), and which (empty: any)
  std::string choice, reply;      // picked at that step
  float percent = 50;
  FIELDS(kind, variable, op, value, dialogue, outcome, choice, reply, percent)
};

struct DialogueAction {
  static constexpr const char *Variable = "variable", *Animation = "animation", *Event = "event";
  static constexpr const char *Set = "set", *Add = "add";  // op
  std::string kind = Variable;
  std::string variable, op = Set, value;
  std::string speaker, anim;
  std::string name;  // of the event
  float points = 0;
  bool percent = false;
  FIELDS(kind, variable, op, value, speaker, anim, name, points, percent)
};

struct DialogueReply : IVoiced {
  static constexpr const char *Always = "always", *FirstTime = "first_time", *OnCondition = "condition";
  std::string id;
  LocText text;
  std::optional<ClueDef> clue;  // that choosing it gives
  std::string skill;
  float points = 0;
  bool percent = false;       // then they aren't part of the sum
  std::string when = Always;  // it is offered
  std::optional<DialogueCondition> whenCondition;
  FIELDS(id, text, clue, Via<TextOrNull>(skill), points, percent, when, whenCondition, Inherited<IVoiced>(this))
};

// A step. What belongs to other kinds than its own stays as it is.
struct DialogueNode : DialogueLine {
  static constexpr const char *Line = "line", *Choice = "choice", *Condition = "condition", *Action = "action",
                              *Question = "question", *Random = "random", *End = "end";  // type
  static constexpr const char *Yes = "yes", *No = "no", *Right = "right";                // exits
  static constexpr const char *Success = "success", *Failure = "failure";                // tone, besides "neutral"
  std::string id;
  std::string type = Line;
  std::vector<DialogueLine> variants;  // one of them is said
  std::vector<DialogueReply> replies;
  std::optional<ClueDef> clue;  // that hearing it gives
  std::optional<DialogueCondition> condition;
  std::vector<DialogueAction> actions;
  std::string outcome, tone = Neutral;
  std::string questionType;  // of questions, which can't be asked yet
  Json data;
  FIELDS(id, type, Inherited<DialogueLine>(this), variants, replies, clue, condition, actions, Via<TextOrNull>(outcome),
         tone, Via<TextOrNull>(questionType), data)

  const DialogueReply* Reply(std::string_view id) const [[clang::lifetimebound]];
  DialogueReply* Reply(std::string_view id);
  std::vector<std::string> Exits() const;  // the ports that links leave by; the only one of a step has no name
};

struct DialogueLink {
  std::string from, port, to;  // port: "yes", the id of a reply, or none
  FIELDS(from, Via<TextOrNull>(port), to)
  bool operator==(const DialogueLink&) const = default;
};

struct DialogueDef final : ILibraryDoc {
  static constexpr const char* Kind = "dialogues";
  static constexpr const char* StartMarker = "__start";  // its place on the map
  int v = 1;
  LocText title;
  std::vector<std::string> languages{"en"};
  std::string mainLanguage = "en";  // for whoever has none of the others
  std::string scenarioName;         // by which scripts find it
  DialogueSettings settings;
  std::vector<DialogueSpeaker> speakers;
  std::string start;  // the first step
  std::vector<DialogueNode> nodes;
  std::vector<DialogueLink> links;
  ByName<std::vector<float>> layout;  // where steps lie on the map: x, y
  FIELDS(v, id, version, title, languages, mainLanguage, Via<TextOrNull>(scenarioName), settings, speakers,
         Via<TextOrNull>(start), nodes, links, Via<PhpMapConverter<std::vector<float>>>(layout))

  std::string Name() const;  // never empty
  const DialogueNode* Node(std::string_view id) const [[clang::lifetimebound]];
  DialogueNode* Node(std::string_view id);
  const DialogueSpeaker* Speaker(std::string_view id) const [[clang::lifetimebound]];
  DialogueSpeaker* Speaker(std::string_view id);
  std::string Next(std::string_view node, std::string_view port = {}) const;  // empty if it leads nowhere
  std::string NewNodeId() const;
  // The language of words and voices for whoever reads `wanted`.
  std::string Language(std::string_view wanted) const;
};

}  // namespace Quelt::Creator
