#pragma once
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/templates/ActivityFloor.h"
#include "app/making/templates/SceneTemplate.h"
#include "app/network/poses/EditPose.h"
#include "base/Object.h"

namespace Quelt::Creator {

// Something to do, made for the open scene: things that stand in front of the person, and scripts. They come all at
// once, as one thing to undo, or not at all.
//
//   const auto activity = Make<NewActivity>();
//   activity->AddArea("A quiz", QueltFlowWriter::StartQuiz(id, QueltFlowWriter::Whoever));
//   if (!co_await activity->Place("A quiz")) ...
class NewActivity final : public Object {
 public:
  using Blocks = QueltFlowWriter::Blocks;
  using Pose = Quelt::Editing::EditPose;

  NewActivity() : from_(CreatorEdit::NewSpot(0, 0)) {}

  struct Thing {
    std::string id = NewId();
    ActivityFloor::Spot spot;
    std::optional<ActivityFloor::Spot> to;  // it reaches from the one to the other
    float up = 0;                           // metres above the floor
    float turn = 0;                         // degrees; else it faces the person
    // Makes the element once its place is known. For things that reach somewhere, the scale says how far.
    std::function<std::shared_ptr<IQueltRecord>(const Pose& pose)> make;
  };
  static std::string NewId();
  void Put(Thing thing) { things_.push_back(std::move(thing)); }
  std::vector<ActivityFloor::Spot> Spots() const;  // what it needs floor for
  // One that is nothing but its record: a list of tasks, an area. Gives its id, by which scripts name it.
  std::string Add(std::string_view kind, const std::string& name, Json block, ActivityFloor::Spot spot);
  // An area, and the script that does this for whoever comes in.
  std::string AddArea(const std::string& page, UnifiedBlock starts);
  void AddPage(UnifiedPageDocument page);
  std::string NameOfNext(std::string_view kind) const;  // "Point 3"

  // A button of the window that says that the activity is there.
  struct Next {
    std::string key, icon;
    Action<> go;
    std::string goKey = "check.go", goIcon = "arrow_forward";  // on the button
  };
  std::vector<Next> next;
  static Next SeeScripts();
  static Next TryIt();
  static Next Show(std::string key, std::string icon, std::string element);
  // For what is no element: settings to change once it is there; documents to delete if it doesn't come.
  std::vector<Action<>> placed, failed;
  Task<bool> Place(std::string name);
  bool isTight() const { return tight_; }  // there was no room for all of it together

 private:
  CreatorEdit::Spot from_;
  std::vector<Thing> things_;
  std::vector<std::string> kinds_;  // of those that are nothing but their record
  std::vector<UnifiedPageDocument> pages_;
  bool tight_ = false;
};

}  // namespace Quelt::Creator
