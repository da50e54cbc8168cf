#pragma once
#include "app/making/library/LibraryItem.h"

namespace Quelt::Library {

// Each upload has a number, under which the backend stores it once. While its answer is missing, the same file keeps
// the number: after a lost line, a new start of the program and another person at this device.
namespace UploadNumbers {

std::string For(const std::string& person, const FileToSend& file, const std::string& folder);
void Answered(const std::string& person, const std::string& number);

}  // namespace UploadNumbers

}  // namespace Quelt::Library
