#pragma once
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The window in which a host starts a dialogue for others: which one, who plays whom, for whom, and how they decide.
class DialogueStart final : public Component {
 public:
  static void Open();
  static void OpenOn(std::shared_ptr<const DialogueDef> dialogue);
  static void Boot();
  static inline PerRun<Event<>> TakesPart;  // the person here, in what they have just started

 private:
  static constexpr const char *Everyone = "everyone", *Chosen = "chosen", *OnlyMe = "me", *RolePrefix = "role:";
  struct Entry {
    std::string value, words;
  };
  static DialogueStart& Ensure();
  Task<> OpenWindow();
  void Reset(std::shared_ptr<const DialogueDef> dialogue);
  void Build();
  void Fill();
  void BuildEmpty(Node& body, Node& footer);
  void BuildCast(Node& column);
  void BuildPeople(Node& column);
  void BuildRoles(Node& column);
  void BuildModes(Node& column);
  void AddChoice(Node& row, const std::vector<Entry>& entries, std::string_view current,
                 const Action<const std::string&>& pick);
  std::vector<Entry> Candidates() const;
  std::vector<int32_t> People() const;
  void Go();
  static Task<> Begin(SharedRuns::Setup setup);

  static inline Only<DialogueStart> instance_;
  Own<CreatorModal> modal_;
  std::shared_ptr<const DialogueDef> dialogue_;
  DialogueCast cast_;
  std::map<std::string, int32_t> roles_;  // by speaker; 0: nobody
  std::set<int32_t> ticked_;
  std::string forWhom_ = Everyone, mode_ = DialogueModes::EachOwn;
  int32_t picker_ = 0;
  bool late_ = true, record_ = true;
};

}  // namespace Quelt::Creator
