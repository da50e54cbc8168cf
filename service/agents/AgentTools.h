#pragma once
#include <set>

#include "service/agents/AgentKeys.h"
#include "service/agents/AgentLines.h"
#include "service/agents/AgentToolList.h"
#include "service/agents/AgentWaits.h"

class Backend;

// The tools that agents call: one for each question and each kind of change. What a tool may do is what the person of
// the key may do at that moment, in the scene that she has open and in her own library.
class AgentTools {
 public:
  struct Rooms {
    std::function<std::vector<RoomSeat>(int64_t person)> seats;
    std::function<bool(int64_t scene, const std::string& page)> isEdited;  // by anybody, right now
  };
  AgentTools(Backend& backend, AgentLines& lines, Rooms rooms);
  void Close() { work_.Stop(); }  // changes nothing any more

  // `tell` hears the outcome, or after a while how to ask for it.
  void Run(const HttpRequest& request, const AgentKey& key, const AgentTool& tool, const Json& arguments,
           AgentWaits::Outcome tell);
  // Takes a batch back; answers what was done. Throws Refusals.
  Json Undo(const HttpRequest& request, const std::string& key, const std::string& batch);

 private:
  struct Use;
  bool Try(const Use& use, void (AgentTools::*work)(const Use&));  // false: it was refused
  void Queue(std::shared_ptr<const Use> use);
  void GoOn(int64_t lane);
  void Look(const Use& use);
  void Change(const Use& use);
  void Read(const Use& use);
  void Ask(const Use& use, const Json& question, const std::function<void(Json&)>& work = {});
  void AskPerson(const Use& use);
  int64_t SceneFor(const AgentTool& tool, const Person& person) const;
  bool MayEdit(const Person& person, int64_t scene) const;
  void CheckScene(Database& database, const Use& use) const;

  Backend& backend_;
  AgentLines& lines_;
  const Rooms rooms_;
  AgentWaits waits_;
  // After a no the agent waits a minute, then ten.
  struct No {
    int times = 0;
    double until = 0;
  };
  std::mutex lock_;
  std::map<int64_t, No> noes_;  // by person, under the lock
  std::set<int64_t> asked_;     // who thinks about a question of an agent, or lets one play; under the lock
  // Each change is written once the one before has reached the rooms: a stop leaves none on the way. By scene, or by
  // person where that is none; under the lock. The first of each is at work.
  std::map<int64_t, std::deque<std::shared_ptr<const Use>>> lanes_;
  std::map<int64_t, double> pictureAt_;  // when the next one may be taken, by person, under the lock
  NetLoop work_{"quelt-agents-work"};
};
