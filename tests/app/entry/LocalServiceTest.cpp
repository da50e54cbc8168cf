/*
 * Starts the real local service in folders of its own and checks how it is shared, revived and
 * found again. Join returns an empty text on success and otherwise the reason. The folder ties
 * everything together: it holds the lock of the running service, the address it used last and its
 * databases. The tests look at the service from outside as well, through its lock, the process
 * list and HTTPS requests.
 */
#include <arpa/inet.h>
#include <curl/curl.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <unistd.h>

#include <fstream>
#include <thread>

#include "app/home/LocalService.h"
#include "tests/support/Patience.h"

namespace {

TEST(LocalService, IsSharedAndEndsWithItsLastUser) {
  // The process ID in the name keeps test programs that run at the same time out of each other's
  // folders.
  auto folder = std::filesystem::temp_directory_path() / ("quelt-shared-" + std::to_string(getpid()));
  {
    // Both users live in this block, so its end takes away the last of them and with it the
    // service.
    LocalService first;
    ASSERT_EQ(first.Join(folder), "");
    LocalService second;
    ASSERT_EQ(second.Join(folder), "");
    EXPECT_EQ(first.address(), second.address());
    EXPECT_TRUE(std::filesystem::exists(first.Certificate()));
  }
  // The service holds this lock until it has gone.
  int lock = open((folder / "in-use").c_str(), O_RDWR);
  // Without LOCK_NB this waits until the lock is free, so the next Join meets a folder whose
  // service has really ended.
  EXPECT_EQ(flock(lock, LOCK_EX), 0);
  close(lock);
  LocalService again;
  EXPECT_EQ(again.Join(folder), "");
}

// The process that works in this folder; 0 if there is none.
pid_t ServiceIn(const std::filesystem::path& folder) {
  for (const auto& process : std::filesystem::directory_iterator("/proc")) {
    std::string words;
    // The arguments in cmdline are separated by zero bytes and not by newlines, so one getline
    // normally takes them all. Entries that are no process have no such file and give an empty
    // text.
    std::getline(std::ifstream(process.path() / "cmdline"), words);
    if (words.find("quelt-service") != words.npos && words.find(folder) != words.npos)
      return std::stoi(process.path().filename());
  }
  return 0;
}

bool Answers(const std::string& address) {
  CURL* curl = curl_easy_init();
  curl_easy_setopt(curl, CURLOPT_URL, (address + "/API/v1/tps/update").c_str());
  curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, 0L);
  // Throws the body away but reports it as taken, since curl aborts a transfer when the callback
  // returns less than it was given.
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, +[](char*, size_t size, size_t count, void*) { return size * count; });
  CURLcode outcome = curl_easy_perform(curl);
  curl_easy_cleanup(curl);
  // An HTTP error status counts as an answer too, because curl reports it as success unless told
  // otherwise.
  return outcome == CURLE_OK;
}

TEST(LocalService, IsStartedAgainWhenItEndsByItself) {
  auto folder = std::filesystem::temp_directory_path() / ("quelt-revived-" + std::to_string(getpid()));
  LocalService first, second;
  ASSERT_EQ(first.Join(folder), "");
  ASSERT_EQ(second.Join(folder), "");
  ASSERT_TRUE(Answers(first.address()));
  pid_t service = ServiceIn(folder);
  ASSERT_GT(service, 0);
  // SIGKILL cannot be caught, so the service has no chance to tidy up or to tell its users.
  ASSERT_EQ(kill(service, SIGKILL), 0);
  bool back = false;
  for (Patience patience(10); patience.Lasts() && !back;) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    // Another process ID alone is not enough, since 0 differs as well; the service must also
    // answer, and at the address it had before.
    back = ServiceIn(folder) != service && Answers(first.address());
  }
  EXPECT_TRUE(back);
}

// Another one has the usual port; what was downloaded through this one is known by its own.
TEST(LocalService, KeepsItsPort) {
  auto folder = std::filesystem::temp_directory_path() / ("quelt-port-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  // Gives 20000 to 29999, so process 12345 gets 22345. Linux by default hands out client ports
  // from 32768 upwards.
  const std::string port = std::to_string(20000 + getpid() % 10000);  // of those that no client is given
  std::ofstream(folder / "address") << "https://127.0.0.1:" << port << '\n';
  LocalService service;
  ASSERT_EQ(service.Join(folder), "");
  EXPECT_TRUE(service.address().ends_with(":" + port)) << service.address();
}

// Whatever answers at the address of the last time, the service's own lock says whether it lives.
TEST(LocalService, IsNotTakenForAStrangerAtItsOldPort) {
  auto folder = std::filesystem::temp_directory_path() / ("quelt-stranger-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  int stranger = socket(AF_INET, SOCK_STREAM, 0);
  // The port is left at 0, so the system picks a free one, which getsockname reads back below.
  sockaddr_in own{.sin_family = AF_INET};
  own.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof own;
  ASSERT_EQ(bind(stranger, reinterpret_cast<sockaddr*>(&own), size), 0);
  // The system completes connections for a listening socket even if nobody accepts them, so the
  // old address looks alive although no service is there.
  ASSERT_EQ(listen(stranger, 10), 0);
  getsockname(stranger, reinterpret_cast<sockaddr*>(&own), &size);
  const std::string port = std::to_string(ntohs(own.sin_port));
  std::ofstream(folder / "address") << "https://127.0.0.1:" << port << '\n';
  LocalService service;
  EXPECT_EQ(service.Join(folder), "");
  EXPECT_FALSE(service.address().ends_with(":" + port)) << service.address();
  EXPECT_TRUE(Answers(service.address()));
  close(stranger);
}

TEST(LocalService, SaysWhatIsWrong) {
  LocalService service;
  EXPECT_EQ(service.Join("/proc/nowhere"), "cannot write into the folder /proc/nowhere");
  auto folder = std::filesystem::temp_directory_path() / ("quelt-emptied-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  // Opening the streams is enough to leave two empty files. Join must refuse them with a reason
  // and not start with fresh data.
  for (const char* name : {"quelt.db", "rooms.db"}) std::ofstream(folder / name);
  const std::string why = LocalService().Join(folder);
  EXPECT_NE(why.find("quelt.db is empty, although it was in use"), why.npos) << why;
}

}  // namespace
