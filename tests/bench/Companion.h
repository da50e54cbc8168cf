#pragma once
#include <sys/types.h>

#include <filesystem>
#include <string>

// Another program beside this one: it takes a measure whose name begins with +, and notes down what it sees.
class Companion {
 public:
  Companion(const char* measure, const std::string& words);  // reads them with `Words`
  ~Companion();
  void Leave();
  const std::filesystem::path& notes() const { return notes_; }

  // For the companion: it visits the service of whoever called it. What is left are the words and where it writes.
  static std::string Words();

 private:
  std::filesystem::path notes_;
  pid_t process_ = -1;
};
