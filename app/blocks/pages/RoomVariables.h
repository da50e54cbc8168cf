#pragma once
#include "app/blocks/language/values/VariablesManager.h"
#include "app/network/NetView.h"
#include "base/Only.h"

// Keeps the variables of scripts the same for everybody in the room. The master's values count. What others change
// shows on their own device at once and goes to him; until he has told it to all, his older values don't undo it there.
// Changes are numbered, those of the master too: whoever becomes master knows which he has, and hears the others once
// more. Of what was set twice meanwhile, the later word counts.
class RoomVariables final : public Component {
 public:
  static inline Only<RoomVariables> Instance;

  int32_t teller = 0;  // whom we asked what runs in the room: his values count like the master's, even if that is us
  void TellAll(const RoomPlayer* newcomer = nullptr, bool defaults = true);  // to all others, or to one
  void TellAgain();  // there is another master, or we are back in the room
  // While nobody else is here who would know them, the room keeps them.
  void Keep(bool keeps);
  void TakeKept();
  void OnCreate() override;
  void OnDestroy() override;

 private:
  struct Entry {
    std::string PageId, Key, Value;
    FIELDS(Named("p", PageId), Named("k", Key), Named("v", Value))
  };
  struct Change {               // of ours, which the room may not have
    double number = 0, at = 0;  // at: seconds of the room's clock
    bool set = false, sent = false;
    std::string text;  // what it was set to
    double added = 0;
  };
  using Name = std::pair<std::string, std::string>;  // the page's id and the variable's name

  RoomView& view() const { return node().Get<NetView>()->view(); }
  void Tell(const std::vector<VariableNews>& news);
  void TellOthers(const std::vector<VariableNews>& news);
  Change& Note(const VariableNews& one);
  void TellHeard();
  void TellMaster(const Name& name, Change& change);
  void TellMasterAgain(const Name& name, Change& change);
  void TellReset(const std::string& pageId);
  void Send(const std::vector<Entry>& batch, const RoomPlayer* to);
  void KeepPage(const std::string& pageId);
  void Take(const Name& name, std::string value);
  void TakeLate();
  void OnTable(VariablesManager*) { TakeLate(); }
  void OnSceneTable(SceneVariablesManager*) { TakeLate(); }
  bool IsNews(const SentBy& by, double number);
  bool StillCounts(const Name& name, double at, bool set, const SentBy& by);
  template <class F>
  void Decide(Variable& variable, F change);

  void RPC_SetVariable(const std::string& pageId, const std::string& key, const std::string& value, const SentBy& by);
  void RPC_ChangeVariableBy(const std::string& pageId, const std::string& key, const std::string& delta);
  void SetByPlayer(const std::string& pageId, const std::string& key, const std::string& value, double number,
                   const SentBy& by);
  void ChangeByPlayer(const std::string& pageId, const std::string& key, const std::string& delta, double number,
                      const SentBy& by);
  void SetAgain(const std::string& pageId, const std::string& key, const std::string& value, double number, double at,
                const SentBy& by);
  void ChangeAgain(const std::string& pageId, const std::string& key, const std::string& delta, double number,
                   double at, const SentBy& by);
  void RPC_VariablesHeard(int32_t actor, double number, const SentBy& by);
  void ResetHere(const std::string& pageId);
  void RPC_ResetAllVariables(const std::string& pageId, const SentBy& by);
  void RPC_ReplayVariableBatch(const std::string& json, const SentBy& by);

  bool keeps_ = false;
  double number_ = 0;
  std::map<Name, std::vector<Change>> unheard_;
  std::map<int32_t, double> heard_;  // the last number of each player that is in the master's values
  std::map<int32_t, double> toTell_;
  std::map<Name, double> changedAt_;       // by the room's clock, as are the next
  std::map<std::string, double> resetAt_;  // of each page
  const Variable* deciding_ = nullptr;     // somebody else's change of it is being made
  std::map<Name, std::string> late_;       // values whose variables aren't here yet
};
