#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/Task.h"

namespace Quelt::Creator {

// Which documents of the library something uses, as the backend keeps it: "quizzes:q_7g3k", or with a version behind an
// "@". Whoever wants to delete one is told where it is used.
class QueltLibraryUsage {
 public:
  using Uses = std::vector<std::string>;
  static std::string Item(std::string_view kind, std::string_view id, std::string_view version = {});
  static Uses Animations(const std::vector<std::string>& motions);  // those among them that come from the library

  // A source that has to read first says when it knows all of that scene; false if it can't find out.
  using Source = std::function<Uses()>;
  using Ready = std::function<Task<bool>(int scene)>;
  static void RegisterScene(std::string name, Source source, Ready ready = {});
  static Uses SceneUses();  // of the open scene, as far as it is known now; sorted
  static void ReportScene();
  static void Boot();
};

}  // namespace Quelt::Creator
