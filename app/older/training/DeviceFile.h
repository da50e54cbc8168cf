#pragma once
#include <string>
#include <string_view>
#include <vector>

// Files that somebody keeps on this device for one scene. Each account has its own, and no name of a space, a scene or
// an account leads out of the folder.
namespace DeviceFile {

std::string Path(std::string_view folder);  // for the scene that one is in; empty where there is none
std::string SafeName(std::string_view name);
std::vector<std::string> Lines(const std::string& path);  // of a file with a record on each line; without empty ones

}  // namespace DeviceFile
