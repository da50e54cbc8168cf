#pragma once
#include <deque>
#include <set>

#include "app/blocks/pages/EditDeltas.h"
#include "app/network/NetView.h"
#include "base/Only.h"
#include "rooms/RoomClient.h"

class VariableTable;

// Tells the room what people here did to the program's pages, blocks, variables and messages, and does here what others
// did. Each edit of a page has a number, so that nothing is done twice; who misses one fetches the page anew. What a
// dropped line swallowed goes out after the return, if nobody else has had the page meanwhile.
class WorkspaceEditSync final : public Component {
 public:
  static inline Only<WorkspaceEditSync> Instance;

  // Done here already. It is written into the program and saved with it.
  void BroadcastBatch(BatchPayload edits);  // a single one travels as what it is
  void BroadcastVariableCrud(VariableCrudPayload edit);
  static void AddMessage(const std::string& name, bool shared);  // here and for the others
  void BroadcastMessageCrud(const MessageCrudPayload& edit);
  void BroadcastPageCrud(const PageCrudPayload& edit);
  void BroadcastPage(const std::string& pageId);  // the whole of it
  void TellSaved(const std::string& pageId, int64_t version, int32_t seq);
  // We have missed an edit of it, or are fetching it for that reason: nobody may go on from our copy yet.
  bool IsBehind(const std::string& pageId);
  // Now, and not some seconds later: whoever asks is about to leave, or has just saved the space.
  static void SaveForPeopleWhoAreGone();
  Event<const BatchPayload&> arrived;  // what others did to blocks; the page's document has it

  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Sent {
    uint8_t code;  // 0: of a message, or of the list of pages if it names one
    std::string pageId, text;
    double at;
  };
  void Send(Sent edit);
  void Raise(const Sent& edit);
  void SendAgain();
  void OnEvent(const RoomEvent& event);
  void OnVariable(const std::string& text, int32_t sender);
  bool MayEdit(const std::string& pageId, int32_t sender);
  bool IsNews(const std::string& pageId, int32_t seq);
  void ApplyBatch(const BatchPayload& batch);
  void ApplyVariableCrud(const VariableCrudPayload& edit);
  void ApplyMessageCrud(const MessageCrudPayload& edit);
  void RPC_MessageCrud(const std::string& json);
  void RPC_PageSaved(const std::string& pageId, int32_t version, int32_t seq);
  void Doubt(const std::string& pageId);
  void HearVersion(const std::string& pageId, int64_t) { doubtful_.erase(pageId); }
  void SaveWhatWasLeft();
  static void Keep(const VariableCrudPayload& edit);
  static VariableTable* TableOf(const std::string& pageId);

  std::deque<Sent> sent_;                   // lately
  std::map<std::string, double> doubtful_;  // pages of which we missed something, and when they are fetched anew
  std::map<std::string, double> unsaved_;   // pages that others edited, and since when nobody has them
  std::map<std::string, std::pair<int64_t, int32_t>> savedAway_;  // while the line was down
  std::set<std::pair<std::string, int32_t>> refused_;             // said in the log
  double lookAt_ = 0;
};
