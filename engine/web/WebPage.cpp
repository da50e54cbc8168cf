/*
 * Runs a separate program that shows the page, with a socket for commands, a pipe for events and
 * shared memory for pixels. Begin starts it when first needed and then repeats size, scripts and
 * settings, since Say drops commands while no helper runs. OnFrame reads the events and hands them
 * to Take, and Draw copies changed rows into the texture before it answers "seen". What belongs to
 * the current page lies in `now_`, which Close replaces; size and scripts outlive it.
 */
#include "engine/web/WebPage.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "base/Log.h"
#include "base/Workers.h"
#include "engine/web/PageHost.h"

extern char** environ;

// The program that shows the page, and what it shares.
struct WebPage::Helper {
  pid_t process = 0;
  int say = -1, hear = -1;
  const uint8_t* pixels = nullptr;
  std::string unread;

  ~Helper() {
    close(say);  // by which it hears that it is to end
    close(hear);
    munmap(const_cast<uint8_t*>(pixels), PageHost::Bytes);
    // It may take a moment, and no frame waits for it.
    Workers::Do([process = process] {
      // Up to 100 tries of 20 ms, so about two seconds to end by itself. Waiting for it also
      // clears its entry from the process table.
      for (int tries = 0; tries < 100 && waitpid(process, nullptr, WNOHANG) == 0; ++tries) usleep(20000);
      // If the loop has already collected the process, this call gives -1, which isn't 0 either,
      // and nothing is killed.
      if (waitpid(process, nullptr, WNOHANG) != 0) return;
      kill(process, SIGKILL);
      waitpid(process, nullptr, 0);
    });
  }
};

namespace {

std::string ProgramPath() {
  if (!WebPage::Program->empty()) return *WebPage::Program;
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error).parent_path() / "quelt-browser";
}

}  // namespace

bool WebPage::Possible() {
  if (access(ProgramPath().c_str(), X_OK) != 0) return false;
  // A program set by hand is taken to need no display.
  return !Program->empty() || getenv("DISPLAY") || getenv("WAYLAND_DISPLAY");
}

bool WebPage::Begin() {
  if (now_->helper) return true;
  if (!Possible()) return false;
  const int memory = memfd_create("quelt-page", MFD_CLOEXEC);
  int say[2], hear[2];
  if (memory < 0 || ftruncate(memory, PageHost::Bytes) != 0 ||
      socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, say) != 0)
    return false;
  if (pipe2(hear, O_CLOEXEC) != 0) return false;
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  // First out of each other's way: one of them may already have the number of another.
  const int aside[] = {fcntl(say[0], F_DUPFD_CLOEXEC, 10), fcntl(hear[1], F_DUPFD_CLOEXEC, 10),
                       fcntl(memory, F_DUPFD_CLOEXEC, 10)};
  // In the new process the copies get the numbers that PageHost expects. They lie at 10 or above,
  // so no target overwrites a source that is still to be copied. The new numbers don't close on
  // exec, while the originals do.
  posix_spawn_file_actions_adddup2(&files, aside[0], 0);
  posix_spawn_file_actions_adddup2(&files, aside[1], 1);
  posix_spawn_file_actions_adddup2(&files, aside[2], PageHost::Memory);
  const std::string program = ProgramPath();
  const char* words[] = {program.c_str(), nullptr};
  pid_t process = 0;
  const int result = posix_spawn(&process, program.c_str(), &files, nullptr, const_cast<char**>(words), environ);
  posix_spawn_file_actions_destroy(&files);
  // The helper's ends must be closed here: as long as this process held the writing end of `hear`,
  // reading would not report the helper's end.
  for (const int file : {aside[0], aside[1], aside[2], say[0], hear[1]}) close(file);
  void* pixels = result == 0 ? mmap(nullptr, PageHost::Bytes, PROT_READ, MAP_SHARED, memory, 0) : MAP_FAILED;
  // The mapping stays valid without the descriptor.
  close(memory);
  if (pixels == MAP_FAILED) {
    close(say[1]);
    close(hear[0]);
    Log::Warning("[WebPage] " + program + " does not start");
    return false;
  }
  auto helper = std::make_shared<Helper>();
  helper->process = process;
  helper->say = say[1];
  helper->hear = hear[0];
  helper->pixels = static_cast<const uint8_t*>(pixels);
  fcntl(hear[0], F_SETFL, O_NONBLOCK);
  now_->helper = std::move(helper);
  // Only now, as Say needs `now_->helper`. This also brings over what was set before the helper
  // ran.
  SetSize(width_, height_);
  Say({{"do", "trust"},
       {"address", trust.address},
       {"certificate", trust.certificate},
       {"record", mayRecord},
       {"language", language}});
  if (!scripts_.empty()) SetScripts(std::vector<std::string>(scripts_));
  // Only what differs from shown and audible is told.
  if (!now_->seen) Say({{"do", "show"}, {"shown", false}});
  if (!now_->heard) Say({{"do", "sound"}, {"on", false}});
  return true;
}

// The helper ends with its last reference. OnFrame holds one while it runs, so a listener may end
// the page from within an event.
void WebPage::End() { now_->helper = nullptr; }

// The next page begins hidden or silent if this one was.
void WebPage::Close() { now_ = State{.seen = now_->seen, .heard = now_->heard}; }

// Commands are short: there is room for thousands of them.
void WebPage::Say(const Json& command) {
  if (!now_->helper) return;
  const std::string line = WriteJson(command) + "\n";
  // MSG_DONTWAIT keeps a full socket from holding up the frame, and MSG_NOSIGNAL makes a helper
  // that has gone an error instead of a signal that ends this process.
  if (send(now_->helper->say, line.data(), line.size(), MSG_NOSIGNAL | MSG_DONTWAIT) !=
      static_cast<ssize_t>(line.size()))
    Log::Warning("[WebPage] a command got lost");
}

void WebPage::Open(const std::string& address) {
  now_->loading = true;
  now_->broken = false;
  const bool other = std::exchange(now_->address, address) != address;
  if (!Begin()) {
    return Fail("there is nothing here that could show pages");
  }
  Say({{"do", "open"}, {"address", address}});
  // Raised after the command is sent, so that if a listener opens yet another address, that one
  // comes last.
  if (other) addressChanged();
}

void WebPage::Reload() {
  now_->broken = false;
  if (now_->helper) return Say({{"do", "reload"}});
  // After a crash there is no helper, so the address is opened anew. It is copied because Open
  // takes a reference and moves the old value out of `now_->address` before assigning: it would
  // empty its own argument.
  if (!now_->address.empty()) Open(std::string(now_->address));
}

void WebPage::SetScripts(std::vector<std::string> scripts) {
  scripts_ = std::move(scripts);
  Say({{"do", "scripts"}, {"scripts", scripts_}});
}

void WebPage::SetSize(int width, int height) {
  // Kept even without a helper, for Begin to send. The upper limits are those the shared memory is
  // sized for.
  width_ = std::clamp(width, 16, MostWide);
  height_ = std::clamp(height, 16, MostHigh);
  Say({{"do", "size"}, {"width", width_}, {"height", height_}});
}

void WebPage::SetSeen(bool seen) {
  if (std::exchange(now_->seen, seen) != seen) Say({{"do", "show"}, {"shown", seen}});
}

void WebPage::SetHeard(bool heard) {
  if (std::exchange(now_->heard, heard) != heard) Say({{"do", "sound"}, {"on", heard}});
}

// The helper goes on running, so the page is still there when this is enabled again.
void WebPage::OnDisable() {
  SetSeen(false);
  SetHeard(false);
}

// ---- used by hand

void WebPage::Point(Vector2 at) { Say({{"do", "point"}, {"x", at.x}, {"y", at.y}}); }

void WebPage::Press(Vector2 at, Button button, bool down, int clicks) {
  Say({{"do", "press"},
       {"x", at.x},
       {"y", at.y},
       {"button", static_cast<int>(button)},
       {"down", down},
       {"clicks", clicks}});
}

void WebPage::Touch(int id, Vector2 at, Finger what) {
  Say({{"do", "touch"}, {"x", at.x}, {"y", at.y}, {"id", id}, {"what", static_cast<int>(what)}});
}

void WebPage::Scroll(Vector2 at, Vector2 notches) {
  Say({{"do", "scroll"}, {"x", at.x}, {"y", at.y}, {"across", notches.x}, {"up", notches.y}});
}

void WebPage::Strike(std::string_view key, bool shift, bool control, bool alt) {
  Say({{"do", "key"}, {"key", key}, {"shift", shift}, {"control", control}, {"alt", alt}});
}

void WebPage::Type(const std::string& text) { Say({{"do", "type"}, {"text", text}}); }

// ---- what comes back

void WebPage::OnFrame() {
  // Its own reference keeps pipe and pixels alive while listeners run.
  const std::shared_ptr<Helper> helper = now_->helper;
  if (!helper) return;
  char part[4096];
  ssize_t count = 0;
  while ((count = read(helper->hear, part, sizeof part)) > 0) helper->unread.append(part, static_cast<size_t>(count));
  const std::string all = std::exchange(helper->unread, {});
  size_t from = 0;
  for (size_t end; (end = all.find('\n', from)) != std::string::npos; from = end + 1) {
    Reading<Json> event = ReadJson(std::string_view(all).substr(from, end - from));
    if (event) Take(*event);
    // This also catches a listener that closed the page and opened another: the remaining lines
    // come from the old helper.
    if (now_->helper != helper) return;  // a listener has ended it
  }
  // The beginning of a line whose rest hasn't come yet.
  helper->unread = all.substr(from);
  // 0 is the end of the pipe, so the helper has gone; -1 also comes when nothing is waiting. End
  // comes before Fail so that a listener of `failed` can call Open and get a new helper.
  if (count != 0) return;
  End();
  Fail("the page has crashed");
}

// The last picture would look like a page that doesn't answer.
void WebPage::Fail(const std::string& why) {
  now_->loading = false;
  now_->broken = true;
  if (std::exchange(now_->picture, nullptr)) pictured();
  failed(why);
}

void WebPage::Take(const Json& event) {
  if (event.contains("picture")) return Draw(event["picture"]);
  if (event.contains("title")) now_->title = event.value("title", "");
  if (event.contains("address") && std::exchange(now_->address, event.value("address", "")) != now_->address)
    addressChanged();
  // A new attempt to load lets pictures through again, which Draw holds back after a failure.
  if (event.value("loading", false)) now_->broken = false;
  // The exchange gives the former value, so `loaded` is raised only when loading goes from true to
  // false, not when false is told twice.
  if (event.contains("loading") && std::exchange(now_->loading, event.value("loading", false)) && !now_->loading)
    loaded();
  if (event.contains("message")) heard(event.value("message", ""));
  if (event.contains("failed")) Fail(event.value("failed", ""));
}

void WebPage::Draw(const Json& part) {
  std::array<int, 6> area{};
  if (!part.is_array() || part.size() != area.size()) return;
  // What isn't a whole number becomes 0; for width or height the next check then refuses the
  // picture.
  for (size_t i = 0; i < area.size(); ++i) area[i] = part[i].is_number_integer() ? part[i].get<int>() : 0;
  auto [width, height, x, y, wide, high] = area;
  if (width < 1 || height < 1 || width > MostWide || height > MostHigh) return;
  // Answered though not shown, so that the helper isn't left waiting for "seen".
  if (now_->broken) return Say({{"do", "seen"}});
  const bool other =
      !now_->picture || now_->picture->Ended() || now_->picture->width() != width || now_->picture->height() != height;
  // A new texture holds nothing yet, so it needs the whole picture, whatever part has changed.
  if (other) {
    now_->picture = Make<Texture>(width, height, TextureOptions{});
    x = y = 0;
    wide = width;
    high = height;
  }
  // Whole rows: they lie side by side there.
  y = std::clamp(y, 0, height);
  // With a height of 600, a `y` of 590 and 50 rows told, 10 are left. This keeps reading within
  // the picture.
  high = std::clamp(high, 0, height - y);
  if (high > 0)
    now_->picture->Write(0, y, width, high,
                         now_->helper->pixels + static_cast<size_t>(y) * static_cast<size_t>(width) * 4);
  // Only after the copy, as the helper may draw into the shared memory again once it hears this.
  Say({{"do", "seen"}});
  if (other) pictured();
}
