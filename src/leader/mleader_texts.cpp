// Registers multileaders as objects with text, for commands such as FIND.
#include "annotation/multileader.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "graphics/text_layout.h"
#include "text/object_texts.h"

namespace {

// Returns the multiline text, or the attribute values of the block.
std::vector<OdString> read(const OdDbEntity& entity) {
  const auto& leader = static_cast<const OdDbMLeader&>(entity);
  if (leader.look().content == MLeaderLook::kText) return {leader.contents()};
  std::vector<OdString> texts;
  OdDbEntityArray pieces;
  leader.explode(pieces);
  for (const auto& piece : pieces)
    if (const auto* reference = castTo<OdDbBlockReference>(piece.get()))
      for (const OdDbAttribute* attribute : reference->attributes())
        texts.push_back(textHolderOf(*attribute)->read(*attribute)[0]);
  return texts;
}

bool write(OdDbEntity& entity, size_t index, const OdString& text) {
  auto& leader = static_cast<OdDbMLeader&>(entity);
  if (leader.look().content == MLeaderLook::kText) return leader.setContents(text) == eOk;
  const auto block = open<OdDbBlockTableRecord>(leader.look().block);
  if (!block) return false;
  for (OdDbObjectId id : block->newIterator()) {
    const auto definition = open<OdDbAttributeDefinition>(id);
    if (!definition || definition->isConstant() || index--) continue;
    return leader.setBlockValue(id, definition->getMTextAttributeDefinition() ? text : plainText(text)) == eOk;
  }
  return false;
}

[[maybe_unused]] const bool known = addTextHolder(OdDbMLeader::desc(), {TextHolder::kDimension, true, read, write});

}  // namespace
