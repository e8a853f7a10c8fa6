#include "engine/core/record_sink.h"

#include "engine/core/base.h"

namespace QV {
namespace {

class WithOwnValues {
 public:
  explicit WithOwnValues(CBase& object) : object(object) { object.PutOwnValues(true); }
  ~WithOwnValues() { object.PutOwnValues(false); }
  WithOwnValues(const WithOwnValues&) = delete;
  WithOwnValues& operator=(const WithOwnValues&) = delete;

 private:
  CBase& object;
};

}  // namespace

RecordSink::RecordSink(CIoBuffer& io, CProgress* progress)
    : io(io),
      progress(progress),
      record(Record::Mode::Writing, 301),
      buffer(std::make_unique_for_overwrite<std::byte[]>(CAPACITY)) {
  record.sink = this;
}

void RecordSink::Name(std::string_view name) {
  Value(static_cast<uint32_t>(name.size()));
  Write(name.data(), name.size());
}

void RecordSink::Object(CBase& object, uint64_t size) {
  const std::string_view name = object.StoredName();
  Name(name);
  Value(static_cast<uint32_t>(size - name.size() - 8));
  // Whoever is told of the progress sees what is shown.
  if (size > CAPACITY - used && Flush().Failed()) return;
  const WithOwnValues stored(object);
  object.Transfer(record);
  if (result.Ok()) result = record.GetResult();
}

void RecordSink::WriteThrough(const void* data, size_t size) {
  if (Flush().Failed()) return;
  if (size <= CAPACITY) return Write(data, size);
  result = io.WriteOut(data, size, progress);
}

Result RecordSink::Flush() {
  if (result.Ok() && used) result = io.WriteOut(buffer.get(), used, progress);
  used = 0;
  return result;
}

}  // namespace QV
