#pragma once
#include <string_view>

// Tells people, once, that a download failed, and why.
class QueltDownloadNotice {
 public:
  static void Failed(std::string_view reason);
};
