#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/data/Json.h"
#include "engine/device/Texture.h"
#include "engine/scene/Node.h"

// A web page as a picture that answers to mouse and keyboard. A program of its own shows it: whatever a page does
// there, this one goes on. A page that rests costs nothing, and one that nobody sees isn't drawn.
//
//   WebPage& page = node.Add<WebPage>();
//   page.Open("https://example.org");
//   image.SetTexture(page.picture());  // each time `pictured` is raised
class WebPage final : public Component {
 public:
  static constexpr int MostWide = 2560, MostHigh = 1600;  // pixels
  static bool Possible();  // false: there is no such program or no display here; pages open in the system's browser
  static inline PerRun<std::string> Program;  // another one that shows pages, for tests

  // The only certificate to trust at one address, beside those of the system.
  struct Trust {
    std::string address, certificate;  // the latter a file
  } trust;
  // To be set before a page is opened.
  bool mayRecord = false;  // use camera and microphone
  std::string language;    // in which pages are asked for; empty: that of the system

  void Prepare() { Begin(); }  // as soon as one may be wanted: then it opens at once
  void Open(const std::string& address);
  void SetSize(int width, int height);  // in pixels
  void Reload();                        // also after a crash
  void Back() { Say({{"do", "back"}}); }
  void Forward() { Say({{"do", "forward"}}); }
  void SetScripts(std::vector<std::string> scripts);  // run at the start of every page from now on
  void Run(const std::string& script) { Say({{"do", "run"}, {"script", script}}); }
  void SetSeen(bool seen);
  void SetHeard(bool heard);  // its sounds; they go on while it isn't seen
  void Close();               // ends the page and all that is heard of it; another one may be opened

  const std::string& address() const { return now_->address; }  // where it is, also after a link was followed
  const std::string& title() const { return now_->title; }
  bool loading() const { return now_->loading; }
  const Own<Texture>& picture() const { return now_->picture; }
  int width() const { return width_; }
  int height() const { return height_; }

  Event<> pictured;  // it has another texture; none after it failed
  Event<> addressChanged;
  Event<> loaded;             // a page is complete
  Event<std::string> failed;  // why it can't be shown; also when it crashed. Open it again.
  Event<std::string> heard;   // the page said something: `window.webkit.messageHandlers.quelt.postMessage(text)`

  // ---- as used by hand. Places are pixels from the upper left corner.
  enum Button : uint8_t { Left = 1, Middle, Right };
  void Point(Vector2 at);
  void Press(Vector2 at, Button button, bool down, int clicks = 1);
  enum class Finger : uint8_t { Begins, Moves, Ends, Cancels };  // it scrolls the page, and a tap is a click
  void Touch(int id, Vector2 at, Finger what);
  void Leave() { Say({{"do", "leave"}}); }
  void Scroll(Vector2 at, Vector2 notches);
  void Strike(std::string_view key, bool shift, bool control, bool alt);  // "Enter", "Left", "a"
  void Type(const std::string& text);

  void OnFrame() override;
  void OnEnable() override { SetHeard(true); }
  void OnDisable() override;
  void OnDestroy() override { End(); }

 private:
  struct Helper;
  struct State {
    std::shared_ptr<Helper> helper;
    std::string address, title;
    bool loading = false, seen = true, heard = true;
    bool broken = false;  // it failed: what is drawn now is no page
    Own<Texture> picture;
  };
  bool Begin();
  void End();
  void Say(const Json& command);
  void Take(const Json& event);
  void Draw(const Json& part);
  void Fail(const std::string& why);
  Live<State> now_;
  std::vector<std::string> scripts_;
  int width_ = 1280, height_ = 800;
};
