#pragma once
#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

// All that is known of a dialogue that a group has: a value of the room, from which any device can go on. Times are
// those of the room's clock, in milliseconds.
struct SharedState {
  static constexpr const char *Start = "start", *Line = "line", *Choose = "choose", *Tie = "tie", *Picked = "picked",
                              *End = "end";  // phase
  std::string dialogue;
  int32_t version = 0;
  std::string mode;    // see DialogueModes
  int32_t runner = 0;  // whose device drives it; people go by their number that stays
  int32_t starter = 0;
  int32_t picker = 0;           // decides where one does it for all
  std::vector<int32_t> people;  // who takes part
  ByName<std::string> cast;     // placed characters, by speaker
  ByName<int32_t> roles;        // players, by speaker
  std::vector<int32_t> gone;    // who took part, and has left the room: they may come back
  bool late = true;             // who comes later takes part too,
  std::string whom;             // if it is for them: "role:cook" or "team:red"; empty: for everybody
  bool record = true;           // for the session's reports
  int32_t step = 0;             // counts lines, choices, picks and the end
  std::string node;
  std::string phase = Start;
  int32_t since = 0;                 // when the step began
  float length = 0;                  // seconds of its line
  bool waitContinue = false;         // the line is over, and waits until somebody continues
  int32_t variant = -1;              // which of its lines a random step says
  std::vector<std::string> offered;  // replies
  int32_t chooser = 0;               // whose pick decides; 0: the group's
  int32_t deadline = 0;              // 0: none
  int32_t turn = 0;                  // counts choices, where people take turns
  std::string reply;                 // that was taken
  int32_t by = 0;                    // whose pick it was; 0: the group's, or chance
  std::string outcome;
  float points = 0;
  std::string tone;
  // What the next driver has to know of the choices so far: how often each was offered, and what was taken last.
  struct Offer {
    int32_t times = 0;
    std::string reply;
    FIELDS(Named("n", times), Named("r", reply))
  };
  ByName<Offer> choices;

  FIELDS(Named("d", dialogue), Named("v", version), Named("m", mode), Named("ru", runner), Named("st", starter),
         Named("pk", picker), Named("p", people), Named("c", cast), Named("r", roles), Named("g", gone), late,
         Named("for", whom), Named("rec", record), Named("k", step), Named("n", Via<TextOrNull>(node)),
         Named("ph", phase), Named("s", since), Named("len", length), Named("wc", waitContinue), Named("vi", variant),
         Named("off", offered), Named("who", chooser), Named("dl", deadline), Named("tn", turn),
         Named("rp", Via<TextOrNull>(reply)), Named("by", by), Named("o", Via<TextOrNull>(outcome)),
         Named("pts", points), Named("tone", Via<TextOrNull>(tone)), Named("ch", choices))

  bool Has(int32_t actor) const { return std::ranges::find(people, actor) != people.end(); }
  bool HasEnded() const { return phase == End; }
  bool IsChoosing() const { return phase == Choose || phase == Tie; }
};

}  // namespace Quelt::Creator
