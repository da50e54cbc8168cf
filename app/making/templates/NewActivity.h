#pragma once
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/templates/SceneTemplate.h"
#include "base/Object.h"

namespace Quelt::Creator {

// Something to do, made for the open scene: elements that stand in front of the person, and scripts. They come all at
// once, as one thing to undo, or not at all.
//
//   const auto activity = Make<NewActivity>();
//   activity->AddArea("A quiz", QueltFlowWriter::StartQuiz(id, QueltFlowWriter::Whoever));
//   if (!co_await activity->Place("A quiz")) ...
class NewActivity final : public Object {
 public:
  using Blocks = QueltFlowWriter::Blocks;

  NewActivity();
  // Where one can walk, near the place so many metres ahead and to the right. Gives its id, by which scripts name it.
  std::string Add(std::string_view kind, const std::string& name, Json block, float ahead, float aside = 0);
  // A zone, and the script that does this for whoever comes in.
  std::string AddArea(const std::string& page, UnifiedBlock starts);
  void AddPage(std::string name, Blocks roots);
  std::string NameOfNext(std::string_view kind) const;  // "Point 3"

  // What is offered once it is there.
  struct Next {
    std::string key, icon;
    Action<> go;
  };
  std::vector<Next> next;
  static Next SeeScripts();
  static Next TryIt();
  static Next Show(std::string key, std::string icon, std::string element);
  // For what is no element: settings to change once it is there; documents to delete if it doesn't come.
  std::vector<Action<>> placed, failed;
  Task<bool> Place(std::string name) const;

 private:
  struct Standing {
    std::string kind;
    Vector3 place;
  };
  Vector3 FreePlace(std::string_view kind, float ahead, float aside) const;

  SceneTemplate scene_;
  CreatorEdit::Spot from_;
  std::vector<Standing> standing_;
};

}  // namespace Quelt::Creator
