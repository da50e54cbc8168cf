#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"
#include "base/data/Json.h"

namespace Quelt::Mcp {

// Where people make the keys with which agents reach their spaces, see what was done with each, take it back, and end
// them. A new key is shown once, and forgotten when the window closes.
class QueltMcpKeysPanel final : public Component {
 public:
  static constexpr int PanelOrder = 30300;
  static constexpr size_t MostCalls = 8;
  static inline Only<QueltMcpKeysPanel> instance;
  static void Open();
  static void Close();
  static bool IsOpen() { return instance && instance->modal_->IsShown(); }
  Node& body() const { return *modal_->body; }

 private:
  void Build();
  void BuildSecret(Node& body);
  void ShowSecret(bool shown);
  void Say(std::string_view key);  // nothing: the line hides
  void Fit();                      // to what it holds; the rest scrolls
  // None when nobody answered, or with no sense.
  static Task<std::optional<Json>> Call(std::string method, std::string path, std::optional<Json> body = {});

  void Refresh() { Run(LoadKeys()); }
  Routine LoadKeys();
  void AddRow(const Json& key);
  void ToggleActivity(const std::string& id, const Ref<Box>& box);
  Routine LoadActivity(std::string id, Ref<Box> box);
  void AddChange(const std::string& id, const Ref<Box>& box, const Json& change);
  Routine Undo(std::string id, std::string batch, Ref<Box> box);
  Routine Delete(std::string id);
  void Create();
  Routine MakeKey(std::string name);

  std::string Address() const;
  void Copy(const std::string& text);
  void CopySecret();
  void CopyAddress();
  void CopyClaudeCode();
  void CopyJson();

  Own<Creator::CreatorModal> modal_;
  Ref<Box> list_, secretCard_, addressCard_;
  Ref<Label> secretWords_, status_;
  Ref<TextField> nameField_;
  Ref<UI::QueltButton> create_;
  std::string secret_;          // never stored
  std::string address_;         // for agent tools, as the service says
  int asked_ = 0, closed_ = 0;  // loads of the list, and closings of the window
};

}  // namespace Quelt::Mcp
