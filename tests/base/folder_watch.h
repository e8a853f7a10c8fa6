/*
 * Watches a folder through a non-blocking inotify queue, which Listings drains and counts. The
 * destructor closes the queue, so an instance can't be copied.
 */
#pragma once

#include <sys/inotify.h>
#include <unistd.h>

#include <string>

namespace QV::Testing {

// Counts how often a folder's entries are listed.
class FolderWatch {
 public:
  explicit FolderWatch(const std::string& folder) : queue(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)) {
    // Closing is not counted, but its events keep two listings apart: inotify merges equal
    // neighbouring events that are still unread.
    inotify_add_watch(queue, folder.c_str(), IN_ACCESS | IN_CLOSE);
  }
  ~FolderWatch() { close(queue); }
  FolderWatch(const FolderWatch&) = delete;
  FolderWatch& operator=(const FolderWatch&) = delete;

  // Since the last call.
  int Listings() {
    int count = 0;
    alignas(inotify_event) char events[65536];
    const ssize_t size = read(queue, events, sizeof events);
    for (ssize_t at = 0; at < size;) {
      const auto& event = *reinterpret_cast<const inotify_event*>(events + at);
      // An event without a name is about the folder itself, not an entry.
      count += event.len == 0 && event.mask == (IN_ACCESS | IN_ISDIR);
      at += sizeof event + event.len;
    }
    return count;
  }

 private:
  int queue;
};

}  // namespace QV::Testing
