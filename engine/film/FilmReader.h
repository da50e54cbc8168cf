#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "engine/device/TextureUpload.h"
#include "engine/sound/SoundData.h"

// Reads one film on a thread of its own, a little ahead of what is shown: pictures into a short queue, sound
// into a feed for the mixer.
class FilmReader {
 public:
  struct Picture {
    double time = 0;
    int64_t number = 0;
    std::vector<Pixels> copies;              // itself, and smaller ones for where it is seen from afar
    std::shared_ptr<TextureUpload> texture;  // of the first one, if it was wanted
  };
  struct Wish {
    std::string address, certificate;
    int longest = 0;       // pixels of a side; larger ones are made smaller
    bool texture = false;  // made beside the main thread, which would wait for it
  };
  struct About {
    int width = 0, height = 0;  // of the pictures
    double seconds = 0, frameSeconds = 0;
    bool sound = false;
    std::string problem;
  };
  // Its sound. Silent while the film stands still.
  class Feed : public SoundFeed {
   public:
    void Read(std::span<float> stereo) override;
    std::atomic<bool> running = false;
    std::atomic<float> speed = 1;
    double Given() const;  // seconds of sound since the last seek
    bool Empty() const;    // there may be no more: films can be longer than their sound

   private:
    friend class FilmReader;
    size_t Stretch(std::span<float> stereo);
    void Use(size_t count);
    mutable std::mutex mutex_;
    std::deque<float> samples_;
    size_t given_ = 0;
    double between_ = 0;  // how far the next sample lies behind the first that is left, if it is faster or slower
  };

  static constexpr TextureOptions Options{.mips = true, .anisotropy = 4};  // for pictures that are seen from anywhere
  explicit FilmReader(Wish wish);
  ~FilmReader();  // waits for its thread
  void Leave();   // tells it to end

  bool Ready();                                  // opened, or failed with a problem
  const About& about() const { return about_; }  // once ready
  const std::shared_ptr<Feed>& feed() const { return feed_; }
  // Everything read before belongs to the past at once. Pictures begin with the one shown at that time.
  void Seek(double seconds);
  // The last picture due at that time, if it is another than the one taken before. `all` leaves none out.
  bool Take(double time, bool all, Picture& into);
  bool Waits(double time);  // nothing to show for that time yet, but it will come
  bool Over(double time);   // nothing follows
  // Waits until there is something to take or to be said: for programs whose time is not the world's.
  void WaitFor(double time);

 private:
  void Run();
  void Read(class MediaFile& media);
  const Wish wish_;
  std::mutex mutex_;
  std::condition_variable changed_;
  About about_;
  std::shared_ptr<Feed> feed_ = std::make_shared<Feed>();
  std::deque<Picture> pictures_;
  std::vector<std::vector<Pixels>> spare_;
  std::function<void()> abort_;
  double seek_ = -1, from_ = 0;
  bool ready_ = false, over_ = false, leave_ = false, textured_ = false;
  std::thread thread_;
};
