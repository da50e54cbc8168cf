#pragma once
#include <condition_variable>
#include <deque>
#include <filesystem>
#include <functional>
#include <mutex>
#include <set>
#include <thread>

// Pictures that take a while to draw: pages of documents. Each is drawn once, however many ask for it at the same time,
// and after it, before anybody asks, the one that comes next.
class PagePictures {
 public:
  using Path = std::filesystem::path;
  using Draw = std::function<bool(const Path& picture)>;  // makes the file, or can't
  using Next = std::function<Path(const Path& picture)>;  // empty: none comes next
  PagePictures(Draw draw, Next next) : draw_(std::move(draw)), next_(std::move(next)) {}
  ~PagePictures();

  bool Make(const Path& picture);  // true once it is there
  void MakeSoon(const Path& picture);

 private:
  bool MakeOnce(const Path& picture);
  void DrawAhead(std::stop_token stop);

  const Draw draw_;
  const Next next_;
  std::mutex lock_;
  std::condition_variable_any changed_;
  std::set<Path> drawing_;
  std::deque<Path> ahead_;
  std::jthread worker_;  // begins with the first picture
};
