#pragma once
#include "base/Task.h"
#include "base/data/Json.h"

namespace Quelt::Mcp {

// Brings the motions of a file from the web into the user's library, as their own upload does.
class QueltMcpAnimationImport {
 public:
  static Task<Json> Answer(Json question);
  // The name, the title and the category may be empty. Nothing is shown to the user: all that goes wrong is answered.
  static Task<Json> Run(std::string url, std::string fileName, std::string title, std::string category);

 private:
  static Task<Json> Import(std::string path, std::string title, std::string category);
};

}  // namespace Quelt::Mcp
