#pragma once
#include "app/activity/kit/KitNotebookPage.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The window in which the player reads their notebook and documents, writes notes, and takes up the tools of the kit.
class KitWindow final : public Component {
 public:
  static constexpr const char *NotebookTab = "notebook", *Documents = "documents", *Notes = "notes";

  static bool IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }
  static bool HasDocuments();
  static bool CanOpen();
  static void Open(std::string tab = {});  // without one, that which was open last
  static void Close();
  static void Toggle();
  static void UseTool(const std::string& tool);  // or opens the window on a tab of that name

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Show(const std::string& tab);
  void Build();
  Node& PlaceOfTabs(Node& body);
  void BuildTabs(Node& body);
  void AddClosingKey();
  void BuildTool(Node& row, const std::string& tool);
  void BuildPrivacy(Node& body);
  void BuildPage();
  void BuildNotes(Node& page);
  void BuildNote(Node& list, const NoteText& note);
  void AddNote();
  void Refresh();

  static inline Only<KitWindow> instance_;
  Own<CreatorModal> modal_;
  Own<KitNotebookPage> notebook_;
  Ref<Box> page_;
  Ref<Node> notes_;
  std::string newNote_;  // just made: it is shown although it is empty
  bool changed_ = false, toolsChanged_ = false;
  bool documents_ = false;  // it has a tab for these
};

}  // namespace Quelt::Creator
