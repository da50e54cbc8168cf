#pragma once
#include "engine/scene/Node.h"

class NetView;
class RuntimeMadeObject;
struct SentBy;

// What anybody in the room may change of an element's looks and place in the tree.
class ElementCalls final : public Component {
 public:
  void OnCreate() override;
  void OnEnable() override;
  void ShowHere(bool visible);                 // for the person here alone
  void ShowAsRoom();                           // no longer
  uint64_t toldAt() const { return toldAt_; }  // when the room was told last whether it is seen
  // Whatever the person here sees of it: whether it is shown, and whether what it hangs under is, too.
  static bool ShownInRoom(const RuntimeMadeObject& element);
  static bool SeenInRoom(const RuntimeMadeObject& element);

 private:
  RuntimeMadeObject& element() const;
  void HangUnder(Node* parent);
  void HangAsBefore();
  void HangUnder(NetView& parent);
  void Leave(int32_t forParent, const SentBy& by);
  Routine HangUnderWhenHere(int32_t id);
  void RPC_SetName(const std::string& name, const SentBy& by);
  void RPC_SetMeshRenderer(bool visible, const SentBy& by);
  void RPC_SetActive(bool active, const SentBy& by);
  void StartIot(bool on);
  void RPC_SetParent(int32_t id, const SentBy& by);
  void RPC_Set_Object_Parent(int32_t id, const SentBy& by);

  std::optional<bool> roomShows_;  // where the person here sees it otherwise
  uint64_t toldAt_ = 0;
  Ref<Node> orginalParent;  // before anybody hung it elsewhere
  int32_t parentId = 0;     // as it was told last
  bool awaitsParent = false;
  Ref<RunningRoutine> attachLater;
};
