/*
 * Keeps a request body in a nameless temporary file. Write adds to it, Bytes maps the whole of it,
 * and Keep and Release take parts of that mapping, so Bytes has to come first.
 */
#include "service/net/Upload.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <stdexcept>

#include "base/data/Files.h"

std::shared_ptr<Upload> Upload::Begin(const std::filesystem::path& folder) {
  std::string name = (folder / "upload-XXXXXX").string();
  int file = mkostemp(name.data(), O_CLOEXEC);
  if (file < 0) return nullptr;
  // The open descriptor keeps the data alive; the system frees it once descriptor and mapping are
  // gone.
  unlink(name.c_str());
  return std::shared_ptr<Upload>(new Upload(file));
}

Upload::~Upload() {
  if (mapped_) munmap(mapped_, size_);
  if (file_ >= 0) close(file_);
}

bool Upload::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t written = write(file_, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    size_ += static_cast<size_t>(written);
    bytes.remove_prefix(static_cast<size_t>(written));
  }
  return true;
}

std::string_view Upload::Bytes() {
  // An empty body is never mapped, since mmap refuses a length of zero.
  if (!mapped_ && size_) {
    void* mapped = mmap(nullptr, size_, PROT_READ, MAP_PRIVATE, file_, 0);
    if (mapped == MAP_FAILED) throw std::runtime_error("an upload can't be read back");
    mapped_ = mapped;
  }
  return {static_cast<const char*>(mapped_), size_};
}

bool Upload::Keep(std::string_view part, const std::string& path) const {
  const auto at = static_cast<uint64_t>(part.data() - static_cast<const char*>(mapped_));
  return Files::CopyPart(file_, at, part.size(), path, Files::Lasting);
}

void Upload::Release(std::string_view part) const {
  static const auto page = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
  // madvise needs the start of a page: with pages of 4096 bytes, a part at offset 5000 is released
  // from 4096 on, with 904 bytes more. Pages touched again are read from the file.
  const auto from = reinterpret_cast<uintptr_t>(part.data()), first = from - from % page;
  if (!part.empty()) madvise(reinterpret_cast<void*>(first), from - first + part.size(), MADV_DONTNEED);
}
