#pragma once
#include "app/activity/dialogues/studio/DialogueScriptRows.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

class DialogueScript;

// A row of the script. Its text looks like a line on paper; only while one writes there, it has an edge.
class DialogueScriptRow final : public Component {
 public:
  static constexpr float Indent = 28, ToolsWidth = 170, LineHeight = 22;
  static float SpeakerWidth();
  static float Height(const Node& on);  // of a line of text
  static DialogueScriptRow& Build(Node& content, DialogueScript& script, const ScriptRow& row);
  void Show(const ScriptRow& row);  // as it is now
  void ShowTools();                 // voice, points, menu
  float Wanted() const;             // as high as its text needs
  TextField* field() const { return field_.Get(); }
  const ScriptRow& row() const { return *row_; }

 private:
  void Line();
  void Reply();
  void Step();
  void End();
  void Port();
  void Goto();
  void Open();
  void AddTools();
  TextField& Field(float left, float right, std::string_view placeholderKey);
  void Mark(bool typing);
  float Left() const { return static_cast<float>(row_->depth) * Indent + 8; }
  std::string Look() const;

  Ref<DialogueScript> script_;
  Live<ScriptRow> row_;
  std::string look_;  // what is shown beside the text
  Ref<TextField> field_;
  Ref<Box> tools_, more_;
  Ref<Image> edge_;
};

// The keys that mean something else while one writes a script.
class DialogueScriptKeys final : public Component, public KeysHandler {
 public:
  Ref<DialogueScript> script;
  Ref<TextField> field;
  std::string key;
  void OnKeys(bool& taken) override;

 private:
  bool wasEmpty_ = false;
  size_t wasAt_ = 0;
  std::string before_;
};

}  // namespace Quelt::Creator
