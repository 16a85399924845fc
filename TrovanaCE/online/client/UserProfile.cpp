#include "online/client/UserProfile.h"

#include "poidata/users/VersionedFile.h"

namespace {

constexpr uint32_t kVersion[] = {1};

OnlineCategory::Variant ReadMember(ByteStream& stream) {
  OnlineCategory::Variant member;
  stream.ReadText(member.name);
  stream.ReadValue(member.id);
  return member;
}

OnlineCategory ReadGroup(ByteStream& stream) {
  OnlineCategory group;
  stream.ReadText(group.name);
  stream.ReadValue(group.id);
  stream.ReadValue(group.kind);
  group.variants = ReadCounted<decltype(group.variants)>(stream, ReadMember);
  return group;
}

void WriteMember(ByteStream& stream, const OnlineCategory::Variant& member) {
  stream.WriteText(member.name);
  stream.WriteValue(member.id);
}

void WriteGroup(ByteStream& stream, const OnlineCategory& group) {
  stream.WriteText(group.name);
  stream.WriteValue(group.id);
  stream.WriteValue(group.kind);
  WriteCounted(stream, group.variants, WriteMember);
}

}  // namespace

bool UserProfile::Load(std::u16string_view path) {
  return LoadVersionedFile(path, kVersion, file_, [&](ByteStream& stream) {
    stream.ReadText(name);
    groups = ReadCounted<decltype(groups)>(stream, ReadGroup);
  });
}

bool UserProfile::Save(std::u16string_view path) {
  return SaveVersionedFile(path, kVersion, file_, [&](ByteStream& stream) {
    stream.WriteText(name);
    WriteCounted(stream, groups, WriteGroup);
  });
}
