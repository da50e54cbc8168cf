#pragma once
#include <curl/curl.h>

#include <atomic>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

// The thread on which libcurl works.
class Transfers {
 public:
  struct Transfer : std::enable_shared_from_this<Transfer> {
    virtual ~Transfer();
    virtual void OnDone(CURLcode outcome) = 0;  // on this thread; the handle is still whole
    CURL* handle = nullptr;
    std::atomic<bool> unwanted = false;
  };
  Transfers();
  ~Transfers();
  void Start(std::shared_ptr<Transfer> transfer);
  void Abort(Transfer& transfer);  // it ends soon, with CURLE_ABORTED_BY_CALLBACK

 private:
  void Run();
  CURLM* multi_;
  std::mutex lock_;
  std::vector<std::shared_ptr<Transfer>> waiting_;  // under the lock
  std::atomic<bool> stopping_ = false, unwanted_ = false;
  std::vector<std::shared_ptr<Transfer>> running_;
  std::thread thread_;
};
