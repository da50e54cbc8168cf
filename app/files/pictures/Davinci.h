#pragma once
#include <memory>

#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/device/Texture.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/SpriteRenderer.h"

// Shows the picture behind a link. Whoever else wants it shares it; a target that has meanwhile asked for another
// picture, or for none, never gets this one.
//
//   Davinci::get()->load(link).into(image).asThumbnail(640).withErrorAction({this, &Card::OnNoPicture}).start();
class Davinci final : public Object {
 public:
  enum class RendererType { none, uiImage, renderer, sprite };
  static constexpr int NetworkTimeoutSeconds = 120;
  static constexpr int64_t MaxMemoryCacheBytes = 128 << 20;
  static inline PerRun<bool> ENABLE_GLOBAL_LOGS{true};  // whether the log says what was forgotten

  static Own<Davinci> get() { return Make<Davinci>(); }
  Davinci& load(std::string link);
  Davinci& into(Image& image) { return Aim(RendererType::uiImage, image, "UIImage"); }
  Davinci& into(MeshRenderer& renderer) { return Aim(RendererType::renderer, renderer, "Renderer"); }
  Davinci& into(SpriteRenderer& renderer) { return Aim(RendererType::sprite, renderer, "SpriteRenderer"); }
  Davinci& setLoadingPlaceholder(Own<Texture> picture) {
    return Set(loadingPlaceholder, std::move(picture), "Loading placeholder has been set.");
  }
  Davinci& setErrorPlaceholder(Own<Texture> picture) {
    return Set(errorPlaceholder, std::move(picture), "Error placeholder has been set.");
  }
  Davinci& setCached(bool keep);  // what is downloaded, on this device
  Davinci& setFadeTime(float seconds);
  Davinci& setEnableLog(bool on);
  Davinci& asThumbnail(int longestSide) {
    thumbnail = std::max(longestSide, 0);
    return *this;
  }  // in pixels
  Davinci& standing(bool on = true) {
    stands = on;
    return *this;
  }  // what has nothing around it is moved down to the lower edge of its picture
  Davinci& withStartAction(Action<> action) { return Set(onStartAction, std::move(action), "On start action set : "); }
  Davinci& withDownloadProgressChangedAction(Action<int> action) {
    return Set(onDownloadProgressChange, std::move(action), "On download progress changed action set : ");
  }
  // Before it is shown, and after.
  Davinci& withDownloadedAction(Action<> action) {
    return Set(onDownloadedAction, std::move(action), "On downloaded action set : ");
  }
  Davinci& withLoadedAction(Action<> action) {
    return Set(OnLoadedAction, std::move(action), "On loaded action set : ");
  }
  Davinci& withErrorAction(Action<const std::string&> action) {
    return Set(onErrorAction, std::move(action), "On error action set : ");
  }
  Davinci& withEndAction(Action<> action) { return Set(onEndAction, std::move(action), "On end action set : "); }
  void start();

  // The picture itself, for those who show it their own way; the same one for all. Fails where there is none.
  static Task<Own<Sprite>> Picture(std::string link);
  static void Keep(std::string_view link, std::string file);  // as if it had been downloaded from there

  // Links that begin so don't lead into the web: a feature brings their files itself, an empty one where it can't.
  // Nothing of them stays on this device.
  using Source = Task<std::string> (*)(std::string link);
  static void Serve(std::string beginning, Source source);

  static void release(const Node& target);  // it wants no picture any more
  static void ClearCache(std::string_view link);
  static void ClearAllCachedFiles();
  static std::string CreateMD5(std::string_view text);

  int progress = 0;  // percent
  bool success = false;

 private:
  struct Entry;
  using Shared = std::shared_ptr<Entry>;
  struct State;
  static State& All();

  template <class T>
  Davinci& Set(T& field, T value, const char* line) {
    field = std::move(value);
    Say(line);
    return *this;
  }
  Davinci& Aim(RendererType type, Component& target, const char* name);
  void Say(const std::string& line) const;

  // ---- whose picture a target shows
  void Claim();
  bool Superseded() const;
  static bool Wanted(const std::string& key);

  // ---- bringing it
  Task<> Work();
  Shared Known() const;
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
  Ref<Component> target_;
  std::string url, uniqueHash, memKey;
  Own<Texture> loadingPlaceholder, errorPlaceholder;
  Action<> onStartAction, onDownloadedAction, OnLoadedAction, onEndAction;
  Action<int> onDownloadProgressChange;
  Action<const std::string&> onErrorAction;
  int thumbnail = 0, myClaim = 0;
  bool stands = false;
  uint32_t claimKey = 0;
};
