// Feeds the readers of outside files with inputs that are changed at random, guided by the branches they reach:
//
//   cmake -S . -B build/sanitize -G Ninja -DCMAKE_TOOLCHAIN_FILE=$PWD/cmake/toolchain.cmake -DQUELT_SANITIZE=ON
//   ninja -C build/sanitize quelt-fuzz && build/sanitize/bin/quelt-fuzz [READER [SECONDS]]
//
// What breaks a reader is written to out/fuzz; keep a short form of it in the reader's own tests.
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "tests/fuzz/Fuzz.h"

// The entry point of libFuzzer for programs with their own main; it has to be declared by hand.
extern "C" int LLVMFuzzerRunDriver(int* count, char*** words, int (*feed)(const uint8_t* data, size_t size));

namespace {

// Head of the list of readers. It is set at compile time, so it is ready when the Reader
// constructors of other files run before main; a value computed at start could wipe what they
// added.
Reader* first = nullptr;
// The driver's callback gets nothing but bytes, so Run leaves the reader here before it starts the
// driver.
const Reader* current = nullptr;

int Feed(const uint8_t* data, size_t size) {
  current->read({reinterpret_cast<const char*>(data), size});
  return 0;
}

// Runs in the child process and ends it. The folder isn't emptied, so inputs found by earlier runs
// are used again beside the starts.
[[noreturn]] void Run(const Reader& reader, const std::string& seconds) {
  std::string corpus = "out/fuzz/" + std::string(reader.name);
  std::filesystem::create_directories(corpus);
  int number = 0;
  for (const std::string& start : reader.starts()) {
    std::ofstream(corpus + "/start" + std::to_string(++number), std::ios::binary) << start;
  }
  // The driver reports on stderr, and main reads its count of inputs from this log.
  if (!std::freopen((corpus + ".log").c_str(), "w", stderr)) std::exit(1);
  std::vector<std::string> words{"quelt-fuzz",
                                 "-max_total_time=" + seconds,
                                 "-timeout=5",
                                 "-rss_limit_mb=2048",
                                 "-max_len=20000",
                                 "-print_final_stats=1",
                                 "-close_fd_mask=2",
                                 "-verbosity=0",
                                 "-artifact_prefix=" + corpus + "-",
                                 corpus};
  // These point into the words, which must not change from here on. A null ends the list, as in
  // main's own arguments.
  std::vector<char*> pointers;
  for (std::string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);
  int count = static_cast<int>(words.size());
  char** values = pointers.data();
  current = &reader;
  std::exit(LLVMFuzzerRunDriver(&count, &values, Feed));
}

}  // namespace

// Puts itself at the head and keeps the former head as next, so of two readers in one file the
// later one runs first.
Reader::Reader(const char* called, void (*with)(std::string_view), std::vector<std::string> (*from)())
    : name(called), read(with), starts(from), next(std::exchange(first, this)) {}

int main(int count, char** words) {
  int failed = 0;
  for (const Reader* reader = first; reader; reader = reader->next) {
    if (count > 1 && std::string(words[1]) != reader->name) continue;
    // A crash or abort ends just the child, and the loop goes on with the next reader.
    pid_t child = fork();
    if (child == 0) Run(*reader, count > 2 ? words[2] : "20");
    int status = 0;
    waitpid(child, &status, 0);
    std::ifstream log("out/fuzz/" + std::string(reader->name) + ".log");
    std::string line, inputs;
    while (std::getline(log, line)) {
      // The cut keeps the space before the number, which the format below relies on.
      if (line.starts_with("stat::number_of_executed_units:")) inputs = line.substr(line.find_last_of(' '));
    }
    std::printf("%s:%s inputs%s\n", reader->name, inputs.c_str(), status ? ", BROKEN: see out/fuzz" : "");
    // Text left in the buffer would be copied by the next fork and printed twice.
    std::fflush(stdout);
    failed += status != 0;
  }
  return failed;
}
