#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

// The body of a large request, in a file without a name: it takes no memory while it arrives, and is gone with the
// request.
class Upload {
 public:
  static std::shared_ptr<Upload> Begin(const std::filesystem::path& folder);  // none where nothing can be written
  ~Upload();
  Upload(const Upload&) = delete;
  bool Write(std::string_view bytes);  // false when the disk is full
  size_t size() const { return size_; }
  std::string_view Bytes();  // once all are there
  // Keeps a part of the body as a file, durably, and releases the memory that reading it took.
  bool Keep(std::string_view part, const std::string& path) const;
  void Release(std::string_view part) const;
  int TakeFile() { return std::exchange(file_, -1); }  // the caller closes it
  std::shared_ptr<void> counted;                       // for whoever sends it

 private:
  explicit Upload(int file) : file_(file) {}
  int file_;
  size_t size_ = 0;
  void* mapped_ = nullptr;
};
