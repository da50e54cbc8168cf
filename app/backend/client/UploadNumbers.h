#pragma once
#include <string>

namespace Quelt::Creator {

struct ApiRequest;

// Each upload has a number, under which the backend stores it once. While its answer is missing, the same file on the
// same way keeps the number: after a lost line, a new start of the program and another person at this device.
namespace UploadNumbers {

std::string For(const std::string& person, const ApiRequest& upload);
void Answered(const std::string& person, const std::string& number);

}  // namespace UploadNumbers

}  // namespace Quelt::Creator
