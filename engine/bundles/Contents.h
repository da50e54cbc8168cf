#pragma once
#include "engine/bundles/Catalogue.h"

// One piece of content, on its way or here. Who holds it keeps the content; letting go releases it.
class Content final : public Object {
 public:
  explicit Content(std::string name) : key(std::move(name)) {}
  const std::string key;
  std::string problem;  // why it isn't here

  const Task<>& task() const { return done_.task(); }  // ends when it is here, and when it failed
  bool Done() const { return done_.Done(); }
  template <class T>
  T* Get() const {
    return dynamic_cast<T*>(object_.Get());
  }

 private:
  friend class Contents;
  Task<> Await(Task<Own<Object>> load);
  Own<Object> object_;
  TaskSource<> done_;
};

// Bundles on their way to this device.
class ContentDownload final : public Object {
 public:
  int64_t bytes = 0, total = 0;
  std::string problem;  // why it ended early

  const Task<>& task() const { return done_.task(); }
  bool Done() const { return done_.Done(); }
  void Stop() { stop_.Request(); }

 private:
  friend class Contents;
  struct Part {
    Own<Catalogue> from;
    Catalogue::Bundle bundle;
  };
  Task<> Run(std::vector<Part> parts);
  CancelSource stop_;
  TaskSource<> done_;
};

// Content by key, wherever it lies: `auto voice = Contents::Load<SoundClip>("Tutorial/Welcome"); co_await
// voice->task();` Templates are asked for as `Node`. Of the catalogues the first that has the key counts; that of this
// device is first.
class Contents {
 public:
  template <class T>
  static Own<Content> Load(std::string key) {
    return Begin(std::move(key), typeid(T));
  }
  static bool Has(std::string_view keyOrLabel);
  static std::vector<std::string> Labelled(std::string_view label);
  static std::vector<std::string> Held();  // the keys of what is here because somebody holds it

  // Several keys can share a bundle: it counts, and comes, once. What a catalogue throws reaches the caller.
  static std::vector<Catalogue::Bundle> Needed(const std::vector<std::string>& keys);
  static std::vector<Catalogue::Bundle> Missing(const std::vector<std::string>& keys);
  static int64_t BytesToDownload(const std::vector<std::string>& keys);
  static Own<ContentDownload> Download(const std::vector<std::string>& keys);

  static void Add(Own<Catalogue> catalogue);
  static void Remove(const Catalogue& catalogue);
  static bool KnowWhatIsHere();  // all of them

 private:
  static Own<Content> Begin(std::string key, const std::type_info& type);
  using Which = std::vector<Catalogue::Bundle> (Catalogue::*)(std::string_view) const;
  static std::vector<ContentDownload::Part> Parts(const std::vector<std::string>& keys, Which which);
};
