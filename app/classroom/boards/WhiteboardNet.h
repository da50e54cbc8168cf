#pragma once
#include "app/classroom/boards/QueltWhiteboard.h"
#include "base/data/Json.h"
#include "rooms/RoomClient.h"

namespace Quelt::Whiteboard {

// Carries boards across the room. What is drawn, undone and cleared arrives although the line may drop; everybody hears
// it in the room's order, also who did it.
class WhiteboardNet final : public Component {
 public:
  static int32_t LocalActor();  // 0 outside a room
  // Also those that they had before their program was started again: what they drew then is still theirs.
  static std::vector<int32_t> OwnNumbers();
  static int32_t NextStrokeId();
  static bool Online(const QueltWhiteboard& board);  // in a room, or on the way back to it

  static void Register(QueltWhiteboard& board);  // it gets what came before it stood
  static void Unregister(const QueltWhiteboard& board);

  static void SendStroke(const QueltWhiteboard& board, const WhiteboardStroke& stroke);
  static void SendLive(const QueltWhiteboard& board, const WhiteboardStroke& stroke, size_t first, size_t count);
  static void SendUndo(const QueltWhiteboard& board, int32_t author, int32_t group);
  static void SendClear(const QueltWhiteboard& board);
  static bool AskToClear(const QueltWhiteboard& board);  // false: whoever is here does it themselves
  static void Forget(int32_t key);                       // all strokes of a board
  static void ForgetLearners();                          // what they have drawn, on all boards that don't last

  static void Boot();
  void OnCreate() override;

 private:
  struct State;
  static State& Now();
  static void ClearFor(RoomPlayer* by, const Json& key);
  void Received(const RoomEvent& event);
  void OnStroke(const RoomEvent& event);
  void OnMessage(const RoomEvent& event);
  void JoinedRoom();
  void PlayerLeft(RoomPlayer& player);
};

}  // namespace Quelt::Whiteboard
