#pragma once
#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// The service on this machine that plays the backend when no other is set. Programs that run at the same time
// share one; it ends a moment after the last of them has, however that ended. Should it end before, they start it
// again at the same address.
class LocalService {
 public:
  // Joins the one that works in this folder, or starts it. Answers what went wrong, or nothing.
  std::string Join(const std::filesystem::path& folder);
  ~LocalService();

  const std::string& address() const { return address_; }                            // "https://127.0.0.1:44343"
  std::filesystem::path Certificate() const { return folder_ / "certificate.pem"; }  // the only one to trust

 private:
  std::string Meet();
  std::string Start(const std::vector<std::string>& ports);
  bool Run(const std::string& port, std::string& address);
  void Watch();
  bool Revive();  // if need be; false if it can't

  std::filesystem::path folder_;
  std::string address_;
  std::string why_;  // the last start failed
  int using_ = -1;   // a lock that the service watches
  int process_ = 0;  // of the service, if this program started it
  std::thread watch_;
  std::mutex lock_;
  std::condition_variable changed_;
  bool leaving_ = false;  // under the lock
};
