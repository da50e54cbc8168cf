#pragma once
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/panels/CreatorPick.h"

namespace Quelt::Creator {

// Scripts that are made by answering a few questions: "when this thing is clicked, show this message". Only those are
// offered whose blocks this program can run.
class QueltReadyScripts {
 public:
  using Chosen = ByName<std::string>;  // the answers, by the keys of their slots
  using Blocks = QueltFlowWriter::Blocks;

  // One question. With a list it is answered by picking, with choices by one of these, else by typing.
  struct Slot {
    std::string key, list;
    std::vector<std::string> choices;
    bool number = false;
    std::string start;                       // the answer at first; of a text: its key in the string table
    std::string onlyWhenKey, onlyWhenValue;  // asked only while another answer is this one
    std::string linkedTo;                    // another answer that decides what can be picked
    std::string makes;                       // a record that can be made on the spot
    std::string goes;  // where one finds what is missing: a tool, "catalogue", or "library:" and a section
    bool IsPick() const { return !list.empty(); }
    bool IsText() const { return list.empty() && choices.empty() && !number; }
  };
  struct Script {
    std::string id, icon, group;
    std::vector<Slot> slots;
    Blocks (*build)(const Chosen& chosen);
    const Slot* Find(std::string_view key) const [[clang::lifetimebound]];
  };

  static constexpr std::array<std::string_view, 5> Groups{"objects", "areas", "welcome", "characters", "progress"};
  static const std::vector<Script>& All();
  static std::vector<const Script*> Offered();
  static Chosen Start(const Script& script);
  static std::vector<std::string> ChoicesOf(const Script& script, const Slot& slot);  // those that can run

  static CreatorPick::Options OptionsOf(const Slot& slot, const Chosen& chosen);
  static bool Shown(const Script& script, const Slot& slot, const Chosen& chosen);
  static const Slot* Missing(const Script& script [[clang::lifetimebound]]);  // this scene has nothing to pick for it
  static const Slot* Waiting(const Script& script [[clang::lifetimebound]],
                             const Chosen& chosen);  // the first question without an answer
  static std::string WordsOf(const Slot& slot, const std::string& value, const Chosen& chosen);
  static std::string PageName(const Script& script, const Chosen& chosen);
};

}  // namespace Quelt::Creator
