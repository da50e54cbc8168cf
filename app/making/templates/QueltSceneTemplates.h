#pragma once
#include "base/Object.h"
#include "base/Task.h"

struct PageData;

namespace Quelt::Creator {

struct SceneTemplate;

// Scenes from which others can begin. Each is a file in the library of whoever saved it; public ones are offered to all
// who may see them.
class QueltSceneTemplates {
 public:
  static constexpr std::string_view Folder = "quelt/templates", FileName = "template.json", Private = "private",
                                    Public = "public";
  struct Saved {
    int row = 0;  // of the library
    std::string name, line, url;
    bool isPublic = false, mine = false;
  };
  using Problem = std::string_view;  // the key of a text; empty where it went well

  static void Boot();
  static bool CanSave();
  static bool CanSee() { return CanSave(); }
  static Task<std::optional<std::vector<Saved>>> List();  // one's own first; none where nobody answers
  static Task<Problem> Save(std::string name, std::string line, bool makePublic);
  static Task<Problem> SetPublic(Saved scene, bool on);
  static Task<> Delete(Saved scene);
  // Adds all of it to the open scene, as one thing to undo. Where that fails, nothing of it stays; why stands in the
  // log.
  static Task<bool> Apply(Saved scene);
  static void StartAfterEditing(Ref<PageData> page);                                      // what comes as people play
  static Task<bool> Place(std::shared_ptr<const SceneTemplate> scene, std::string name);  // the same with one made here
};

}  // namespace Quelt::Creator
