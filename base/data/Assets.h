#pragma once
#include <optional>
#include <string>

// Files that come with the program: `Assets::Read("shaders/lit.glsl")`. Callable from any thread.
namespace Assets {

const std::string& Folder();
std::string Path(const std::string& name);
std::optional<std::string> Read(const std::string& name);  // none if it is missing
std::string Made(const std::string& name);                 // a file that the build makes of them: "spaces/studio"

}  // namespace Assets
