#pragma once
#include <set>
#include <string>
#include <string_view>

// The names of uploaded files in a text: of each link ".../files/NAME/chair.glb" the 32 digits of NAME. The text may be
// packed.
std::set<std::string> FileNamesIn(std::string_view text);

// Unpacking a large text takes long, and while it is stored everybody else waits. Who stores one on this thread says
// before what is named in it.
class KnownFileNames {
 public:
  KnownFileNames(std::string_view packed, const std::set<std::string>& names);
  ~KnownFileNames();
  KnownFileNames(const KnownFileNames&) = delete;
  KnownFileNames& operator=(const KnownFileNames&) = delete;

 private:
  friend std::set<std::string> FileNamesIn(std::string_view text);
  const std::string_view packed_;
  const std::set<std::string>& names_;
  const KnownFileNames* const before_;
};
