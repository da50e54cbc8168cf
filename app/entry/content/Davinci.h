/*
 * Describes a picture request that is put together by chained calls and set going by start(). Each
 * setter stores one choice and returns the same object. The private part falls into three steps:
 * claiming the target, bringing an entry that several requests can hold together, and assigning it
 * to the target with a fade or a placeholder. The link and the target have to be named before
 * start(), as it takes no arguments of its own.
 */
#pragma once
#include <memory>

#include "base/Task.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/SpriteRenderer.h"

// Shows the picture behind a link. Whoever else wants it shares it; a target that has meanwhile asked for another
// picture, or for none, never gets this one.
//
//   Davinci::get()->load(link).into(image).asThumbnail(640).withErrorAction({this, &Card::OnNoPicture}).start();
class Davinci final : public Object {
 public:
  // Each into() passes its own value to Aim; none is what stands there until a target has been
  // named.
  enum class RendererType { none, uiImage, renderer, sprite };
  static constexpr int NetworkTimeoutSeconds = 120;
  // 128 << 20 is 134217728 bytes, which still fits the int it is calculated in.
  static constexpr int64_t MaxMemoryCacheBytes = 128 << 20;

  // Makes a new object at each call, so the settings of one request do not leak into the next.
  static Own<Davinci> get() { return Make<Davinci>(); }
  Davinci& load(std::string link);
  Davinci& into(Image& image) { return Aim(RendererType::uiImage, image); }
  Davinci& into(MeshRenderer& renderer) { return Aim(RendererType::renderer, renderer); }
  Davinci& into(SpriteRenderer& renderer) { return Aim(RendererType::sprite, renderer); }
  // The comma runs the assignment first and then yields *this, which is what lets the calls be
  // chained; the other setters do the same.
  Davinci& setLoadingPlaceholder(const Own<Texture>& picture) { return loadingPlaceholder = picture, *this; }
  Davinci& setErrorPlaceholder(const Own<Texture>& picture) { return errorPlaceholder = picture, *this; }
  Davinci& setCached(bool keep) { return cached = keep, *this; }       // what is downloaded, on this device
  Davinci& setFadeTime(float seconds) { return fadeTime = seconds, *this; }
  Davinci& setEnableLog(bool on) { return enableLog = on, *this; }
  // A negative side becomes 0, which is also the value when this is not called.
  Davinci& asThumbnail(int longestSide) { return thumbnail = std::max(longestSide, 0), *this; }  // in pixels
  Davinci& withStartAction(Action<> action) { return onStartAction = std::move(action), *this; }
  Davinci& withDownloadProgressChangedAction(Action<int> action) { return onDownloadProgressChange = std::move(action), *this; }
  Davinci& withDownloadedAction(Action<> action) { return onDownloadedAction = std::move(action), *this; }  // before it is shown
  Davinci& withLoadedAction(Action<> action) { return OnLoadedAction = std::move(action), *this; }          // and after
  Davinci& withErrorAction(Action<const std::string&> action) { return onErrorAction = std::move(action), *this; }
  Davinci& withEndAction(Action<> action) { return onEndAction = std::move(action), *this; }
  void start();

  static void release(const Node& target);  // it wants no picture any more
  static void ClearCache(std::string_view link);
  static void ClearAllCachedFiles();
  static std::string CreateMD5(std::string_view text);

  int progress = 0;  // percent
  bool success = false;

 private:
  // Only declared here: a shared_ptr and a reference do not need the full type, so changes to
  // Entry or State leave this header as it is.
  struct Entry;
  using Shared = std::shared_ptr<Entry>;
  struct State;
  static State& All();

  Davinci& Aim(RendererType type, Component& target);
  void Say(const std::string& line) const;

  // ---- whose picture a target shows
  void Claim();
  bool Superseded() const;
  static bool Wanted(const std::string& key);

  // ---- bringing it
  Task<> Work();
  Shared Known() const;
  // Static, with the request handed over as an Own, so the coroutine's frame keeps that request
  // for as long as it runs. The result is a Shared, which can be passed on to further requests.
  static Task<Shared> Produce(Own<Davinci> first);
  static Task<Shared> Bring(Own<Davinci> first, bool fromDisk);
  static void Trim();
  void Report(float share);

  // ---- showing it
  void Assign(Entry& entry);
  void SetAlpha(float alpha);
  Task<> Fade();
  void ApplyPlaceholder(const Own<Texture>& picture);
  void Finish();
  void Fail(const std::string& reason);

  bool enableLog = false, cached = true;
  float fadeTime = 1;
  RendererType rendererType = RendererType::none;
  // A Ref and not an Own, unlike the placeholders below: the target belongs to its node, so check
  // that it is still there after any wait.
  Ref<Component> target_;
  std::string url, uniqueHash, memKey;
  Own<Texture> loadingPlaceholder, errorPlaceholder;
  Action<> onStartAction, onDownloadedAction, OnLoadedAction, onEndAction;
  Action<int> onDownloadProgressChange;
  Action<const std::string&> onErrorAction;
  int thumbnail = 0, myClaim = 0;
  uint32_t claimKey = 0;
};
