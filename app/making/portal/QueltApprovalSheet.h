#pragma once
#include "app/backend/access/QueltSceneApproval.h"
#include "app/interface/panels/CreatorModal.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Approval {

// The dialog in which the owner of a scene reads whether it is listed for everybody, and asks for that.
class QueltApprovalSheet final : public Object {
 public:
  static constexpr float Width = 600, HistoryHeight = 250;
  static constexpr int Order = 29005;
  using Scene = std::shared_ptr<TPScene>;
  static void Open(Scene scene, Action<> changed);
  static void Close();
  static bool IsOpen();

 private:
  void Load();
  void Heard(const QueltSceneApproval::Outcome& outcome);
  void Learn(const ApprovalState& state);
  void Draw();
  void Fill();
  void DrawHistory(Node& body);
  void DrawRequest(Node& body);
  void Typed(const std::string& text);
  void Send();
  void Answered(const QueltSceneApproval::Outcome& outcome);
  std::string State() const;

  Own<Creator::CreatorModal> modal_;
  Scene scene_;
  Action<> changed_;
  std::optional<ApprovalState> state_;
  Ref<TextField> field_;
  Ref<Label> counter_, status_;
  Ref<Button> sendButton_;
  std::string draft_;
  bool sending_ = false, loading_ = false;
};

}  // namespace Quelt::Approval
