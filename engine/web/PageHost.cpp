/*
 * The page program's side of the exchange: commands come in as JSON lines on descriptor 0, events
 * leave on 1, and the picture lies in memory mapped from `Memory`. The constructor makes reading
 * non-blocking, so Hear returns at once with the commands that are complete and keeps a begun line
 * for the next call.
 */
#include "engine/web/PageHost.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>

PageHost::PageHost() {
  void* shared = mmap(nullptr, Bytes, PROT_READ | PROT_WRITE, MAP_SHARED, Memory, 0);
  if (shared == MAP_FAILED) std::exit(2);
  pixels_ = static_cast<uint8_t*>(shared);
  fcntl(descriptor(), F_SETFL, fcntl(descriptor(), F_GETFL) | O_NONBLOCK);
}

std::vector<Json> PageHost::Hear() {
  char part[4096];
  ssize_t count = 0;
  while ((count = read(descriptor(), part, sizeof part)) > 0) unread_.append(part, static_cast<size_t>(count));
  // Only 0 means that the other end was closed; -1 also comes when nothing is waiting.
  over_ = over_ || count == 0;
  std::vector<Json> all;
  size_t from = 0;
  for (size_t end; (end = unread_.find('\n', from)) != std::string::npos; from = end + 1) {
    if (Reading<Json> command = ReadJson(std::string_view(unread_).substr(from, end - from))) all.push_back(*command);
  }
  unread_.erase(0, from);
  return all;
}

void PageHost::Tell(const Json& event) {
  const std::string line = WriteJson(event) + "\n";
  for (size_t at = 0; at < line.size();) {
    // A write may take only part of the line.
    const ssize_t count = write(1, line.data() + at, line.size() - at);
    if (count <= 0) std::exit(0);  // nobody listens any more
    at += static_cast<size_t>(count);
  }
}

void PageHost::Show(int width, int height, int x, int y, int wide, int high) {
  Tell({{"picture", {width, height, x, y, wide, high}}});
}
