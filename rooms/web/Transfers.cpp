/*
 * Runs libcurl transfers on one thread of its own. Start puts a transfer into a waiting list under
 * the lock and wakes the thread; Run takes it over, drives it and calls its OnDone there once it
 * ends or is unwanted. Only the waiting list needs the lock, since the thread alone touches the
 * running list until the destructor has joined it. What still waits or runs at destruction is
 * dropped without OnDone.
 */
#include "rooms/web/Transfers.h"

#include <pthread.h>
#include <signal.h>

#include <algorithm>
#include <cstdlib>

#include "base/PerRun.h"

Transfers::Transfer::~Transfer() {
  if (handle) curl_easy_cleanup(handle);
}

Transfers::Transfers() {
  static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
  // Where the program leaves from the middle, as when its display is gone, what encrypts goes as well. These threads
  // have to end before that, and what was asked for last is done first.
  static const int atEnd = std::atexit(&PerRunState::EndRun);
  (void)ready, (void)atEnd;
  multi_ = curl_multi_init();
  thread_ = std::thread([this] { Run(); });
}

Transfers::~Transfers() {
  stopping_ = true;
  curl_multi_wakeup(multi_);
  thread_.join();
  for (auto& transfer : running_) curl_multi_remove_handle(multi_, transfer->handle);
  running_.clear();
  waiting_.clear();
  curl_multi_cleanup(multi_);
}

void Transfers::Start(std::shared_ptr<Transfer> transfer) {
  curl_easy_setopt(transfer->handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(transfer->handle, CURLOPT_PRIVATE, transfer.get());
  std::lock_guard hold(lock_);
  waiting_.push_back(std::move(transfer));
  curl_multi_wakeup(multi_);
}

void Transfers::Abort(Transfer& transfer) {
  transfer.unwanted = true;
  unwanted_ = true;
  curl_multi_wakeup(multi_);
}

void Transfers::Run() {
  pthread_setname_np(pthread_self(), "quelt-web");
  sigset_t all;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, nullptr);
  auto end = [this](CURL* handle, CURLcode outcome) {
    auto found = std::find_if(running_.begin(), running_.end(), [handle](auto& one) { return one->handle == handle; });
    // This reference keeps the handle alive until it is removed below: OnDone may pass the
    // transfer to another thread, which could drop its own reference first. Removal comes after
    // OnDone because it can close the connection that OnDone still asks about.
    std::shared_ptr<Transfer> transfer = std::move(*found);
    running_.erase(found);
    transfer->OnDone(outcome);
    curl_multi_remove_handle(multi_, handle);
  };
  while (!stopping_) {
    std::vector<std::shared_ptr<Transfer>> started;
    {
      std::lock_guard hold(lock_);
      started.swap(waiting_);
    }
    for (auto& transfer : started) {
      running_.push_back(transfer);
      curl_multi_add_handle(multi_, transfer->handle);
    }
    if (unwanted_.exchange(false)) {
      // Collected first, because `end` erases from `running_` and would break a walk over it.
      std::vector<CURL*> unwanted;
      for (auto& transfer : running_) {
        if (transfer->unwanted) unwanted.push_back(transfer->handle);
      }
      for (CURL* handle : unwanted) end(handle, CURLE_ABORTED_BY_CALLBACK);
    }
    int running, left;
    curl_multi_perform(multi_, &running);
    while (CURLMsg* message = curl_multi_info_read(multi_, &left)) {
      if (message->msg == CURLMSG_DONE) end(message->easy_handle, message->data.result);
    }
    curl_multi_poll(multi_, nullptr, 0, 1000, nullptr);
  }
}
