#pragma once
#include "app/activity/ideas/QueltReadyScripts.h"
#include "app/interface/panels/CreatorUI.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The window in which a creator picks a ready-made script and answers its questions. A sentence says all the while what
// the script does.
class ReadyScriptsWindow final : public Object {
 public:
  static void Open();
  static void Close();
  static bool IsOpen();

 private:
  using Script = QueltReadyScripts::Script;
  using Slot = QueltReadyScripts::Slot;
  void Build();
  void Sift();  // the list begins anew
  void FillCards();
  void AddCard(Node& grid, const Script& script);
  void Pick(const Script& script);
  void FillSetup();
  void Question(Node& parent, const Slot& slot);
  void PickQuestion(Node& column, const Slot& slot);
  void Nothing(Node& column, const Slot& slot);
  void Answer(const Slot& slot, const std::string& value);
  void Refresh();
  Task<> Add();
  Task<> Make(Slot slot);
  static void Go(std::string where);

  Own<CreatorModal> modal_;
  Ref<Box> cards_, setup_;
  Ref<Label> sentence_, note_;
  Ref<QueltButton> add_, ready_;
  std::vector<Ref<QueltButton>> chips_;
  std::string typed_;
  const Script* picked_ = nullptr;
  QueltReadyScripts::Chosen chosen_;
  bool busy_ = false;  // until then the window stays
};

}  // namespace Quelt::Creator
