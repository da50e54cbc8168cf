#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "app/making/editing/EditSession.h"
#include "base/Only.h"

// The bar of tools while somebody edits a space, and the button in the room's menu that begins it, for those who may.
class ObjectsEditor final : public Component {
 public:
  static inline Only<ObjectsEditor> Instance;
  static void Build(Node& root);
  static void AddButton();  // to the rail of all rooms

  void OnCreate() override;
  void OnStart() override;

 private:
  using Press = void (ObjectsEditor::*)();
  Quelt::UI::QueltButton& Chip(std::string name, std::string_view icon, std::string_view key, Press press);
  void Part();
  void Tool(Quelt::Editing::EditTool tool) const;
  void Focus();
  void Move() { Tool(Quelt::Editing::EditTool::Move); }
  void Turn() { Tool(Quelt::Editing::EditTool::Rotate); }
  void Size() { Tool(Quelt::Editing::EditTool::Scale); }
  void All() { Tool(Quelt::Editing::EditTool::All); }
  void World();
  void Snap();
  void Duplicate();
  void Undo();
  void Redo();
  void Delete();
  void Done();

  void ShowEditing(bool editing);
  void ShowMay();
  void ShowMarks();
  std::vector<Ref<class RuntimeMadeObject>> Selected() const;

  Ref<Node> bar_;
  Ref<Quelt::UI::QueltButton> focus_, move_, turn_, size_, all_, world_, snap_, duplicate_, undo_, redo_, delete_;
};
