/*
 * Runs a program under `timeout`, gathers its standard output through a pipe, and judges by exit
 * status and size whether that output counts. The caller is blocked until the child has ended.
 */
#include "base/Command.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

std::string RunCommand(std::vector<std::string> words, int seconds, size_t most) {
  words.insert(words.begin(), {"timeout", "--kill-after=1", std::to_string(seconds)});
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return {};
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, 0, "/dev/null", O_RDONLY, 0);
  posix_spawn_file_actions_adddup2(&actions, ends[1], 1);
  posix_spawn_file_actions_addopen(&actions, 2, "/dev/null", O_WRONLY, 0);
  pid_t child = 0;
  int failure = posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  // While this end stayed open here, read would never report the end of the output.
  close(ends[1]);
  std::string printed;
  char part[4096];
  // The last part is kept whole: with a limit of 5000, two full reads return 8192 bytes.
  for (ssize_t size; failure == 0 && printed.size() < most && (size = read(ends[0], part, sizeof part)) > 0;) {
    printed.append(part, static_cast<size_t>(size));
  }
  const bool isCut = printed.size() >= most;
  // Closed before waiting, so that a child cut off while printing fails to write instead of
  // blocking on a full pipe.
  close(ends[0]);
  int status = 0;
  if (failure != 0 || waitpid(child, &status, 0) != child || (status != 0 && !isCut)) return {};
  // An empty string means failure, so success without output needs a word.
  return printed.empty() ? "done" : printed;
}
