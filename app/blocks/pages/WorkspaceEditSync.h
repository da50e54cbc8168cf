#pragma once
#include "app/blocks/pages/EditDeltas.h"
#include "app/network/NetView.h"
#include "base/Only.h"
#include "rooms/RoomClient.h"

class VariableTable;

// Tells the room what people here did to the program's variables and messages, and does here what others did to theirs.
class WorkspaceEditSync final : public Component {
 public:
  static inline Only<WorkspaceEditSync> Instance;

  // Made, deleted or renamed here already; it is written into the program and saved with it.
  void BroadcastVariableCrud(const VariableCrudPayload& edit);
  void BroadcastMessageCrud(const MessageCrudPayload& edit);

  void OnCreate() override;

 private:
  static void Keep(const VariableCrudPayload& edit);
  static VariableTable* TableOf(const std::string& pageId);
  void ApplyVariableCrud(const VariableCrudPayload& edit);
  void ApplyMessageCrud(const MessageCrudPayload& edit);
  void OnEvent(const RoomEvent& event);
  void RPC_MessageCrud(const std::string& json);
};
