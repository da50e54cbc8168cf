#pragma once
#include "base/PerRun.h"
#include "engine/models/Model.h"

// Keeps the file of a worn avatar in memory, for all who wear the same.
class QueltAvatarHandle final : public Component {
 public:
  std::string url;
  Own<Model> model;
};

class QueltAvatarDefaults {
 public:
  // Comes with the program; "quelt:visitor/7" is another person, of that number.
  static constexpr std::string_view AvatarUrl = "quelt:visitor";
  static inline PerRun<std::string> RefusedHost;        // no avatars from this domain; empty: from everywhere
  static std::string OrDefault(std::string_view link);  // what to load for a link that somebody stored
};

// Brings avatars by link: from memory, from this device, or from the network.
class QueltAvatarLoader {
 public:
  static constexpr int TimeoutSeconds = 120, DiskCacheFiles = 24;
  // Below the parent, at its place, and shown. None, with a line in the log, where it can't be had.
  static Task<Ref<Node>> LoadAsync(std::string url, Ref<Node> parent);
  static Task<bool> IsPerson(std::string file);                      // whether that model can be worn
  static void Keep(const std::string& link, std::string_view file);  // just uploaded: it needs no download

 private:
  static Task<Own<Model>> Acquire(std::string link);
  static Task<std::string> ReadBytes(std::string link);
  static std::string CachePath(std::string_view link);
  static void Store(const std::string& path, std::string_view bytes);
};
