#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/chemistry/SubstanceDef.h"
#include "base/Only.h"
#include "base/Task.h"

class UnsavedForm;

namespace Quelt::Interactables {

// The window in which makers of spaces invent substances and reactions. An editor changes a draft; only "Save" counts.
//
//   LabStudio::Open();
class LabStudio final : public Component {
 public:
  enum class Page { Substances, Reactions };
  static void Open(Page page = Page::Substances);
  static void EditSubstance(const SubstanceDef& substance);
  static void EditReaction(const ReactionDef& reaction);

  static void Names(Node& parent, Creator::LocText& name);  // in both languages; it must outlive the fields
  static void AskForName(Node& form);                       // none of these fields has one
  static constexpr float LabelWidth = 190;

 private:
  static LabStudio& Ensure();
  Node& Show(const char* name, const char* title, Vector2 size, const Action<>& closing);
  void ShowList(Page page);
  void ListSubstances(Node& page);
  void ListReactions(Node& page);
  void FillList();
  void Close() { modal_ = nullptr; }
  template <class Editor>
  void Guard(Editor& editor, Page page);
  static Task<> Leave(Ref<UnsavedForm> form, Page page);

  static inline Only<LabStudio> instance_;
  Own<Creator::CreatorModal> modal_;
  Ref<Node> list_;
  std::string edited_;  // what the list shows when it comes back
  Page page_ = Page::Substances;
};

}  // namespace Quelt::Interactables
