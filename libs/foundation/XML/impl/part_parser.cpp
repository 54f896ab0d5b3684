/*
 * Parses a document while building each part's tree in a separate document. startElement
 * recognises a part and EnterPart points the parser at another tree; endElement notices the part's
 * end, points the parser back and hands the element to the part's take function. The stack mOpen
 * holds the open parts, the root first, each with the parser's state from before it.
 */
#include "XML/impl/part_parser.h"

#include <algorithm>
#include <utility>
#include <xercesc/framework/XMLElementDecl.hpp>
#include <xercesc/util/XMLString.hpp>

#include "THR/throw_if_cancelled.h"

namespace xml {

namespace {

constexpr XMLSize_t cWorthANewTree = 256 * 1024;  // bytes

}  // namespace

xercesc::MemoryManager* TreeMemory_t::getExceptionMemoryManager() {
    return xercesc::XMLPlatformUtils::fgMemoryManager;
}

void* TreeMemory_t::allocate(XMLSize_t size) {
    // Only ever grows, since deallocate is told no size.
    mAllocated += size;
    return xercesc::XMLPlatformUtils::fgMemoryManager->allocate(size);
}

void TreeMemory_t::deallocate(void* memory) {
    xercesc::XMLPlatformUtils::fgMemoryManager->deallocate(memory);
}

// After an error the parser stops wherever it is, and would give a part's document for the whole.
xercesc::DOMDocument* PartParser_t::parse(const xercesc::DOMLSInput* input) {
    LimitedParser_t::parse(input);
    LeaveParts(0);
    return getDocument();
}

void PartParser_t::startElement(const xercesc::XMLElementDecl& declaration, unsigned int nameSpace,
                                const XMLCh* prefix,
                                const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes,
                                XMLSize_t attributeCount, bool isEmpty, bool isRoot) {
    if (mCancelled != nullptr) {
        thr::ThrowIfCancelled(*mCancelled);
    }
    // Has to come before the base call, which creates the node under the current parent and raises
    // Depth().
    if (const Part_t* part = PartNamed(declaration.getBaseName(), nameSpace, isRoot)) {
        EnterPart(*part);
    }
    LimitedParser_t::startElement(declaration, nameSpace, prefix, attributes, attributeCount,
                                  isEmpty, isRoot);
}

void PartParser_t::endElement(const xercesc::XMLElementDecl& declaration, unsigned int nameSpace,
                              bool isRoot, const XMLCh* prefix) {
    LimitedParser_t::endElement(declaration, nameSpace, isRoot, prefix);
    // The base call has lowered Depth() already. A part right below the root was entered at depth
    // 1; its children end at 2 or deeper, and its own end brings back 1. The root is never handed
    // over.
    if (mOpen.size() > 1 && mOpen.back().depth == Depth()) {
        const Part_t& part = *mOpen.back().part;
        const auto& element = static_cast<const xercesc::DOMElement&>(*getCurrentNode());
        // Part and element are fetched first, because this pops the entry and changes the current
        // node. The tree itself stays, so the element is still valid for take, but a later part of
        // the same level may free it.
        LeaveParts(mOpen.size() - 1);
        if (part.take) {
            part.take(element);
        }
    }
}

// Null for an element that is no part, or not in its place.
const Part_t* PartParser_t::PartNamed(const XMLCh* name, unsigned int nameSpace, bool isRoot) {
    const auto isNamed = [name](const Part_t& part) {
        return xercesc::XMLString::equals(part.name, name);
    };
    if (isRoot) {
        mNameSpace = nameSpace;
        return mRoot != nullptr && isNamed(*mRoot) ? mRoot : nullptr;
    }
    // A part must have the root's namespace and stand directly below the innermost open part.
    // Without a matching root nothing is open, and no part is found.
    if (mOpen.empty() || nameSpace != mNameSpace || Depth() != mOpen.back().depth + 1) {
        return nullptr;
    }
    const std::vector<Part_t>& parts = mOpen.back().part->parts;
    const auto part = std::ranges::find_if(parts, isNamed);
    return part != parts.end() ? &*part : nullptr;
}

void PartParser_t::EnterPart(const Part_t& part) {
    const std::size_t level = mOpen.size();
    mOpen.push_back({&part, Depth(), getDocument(), fCurrentParent, fCurrentNode});
    if (level == 0) {  // the root
        return;
    }
    mTrees.resize(std::max(mTrees.size(), level));
    std::unique_ptr<Tree_t>& tree = mTrees[level - 1];
    // Tested only on entering, so one part may exceed the size. If each part takes 100 KiB, the
    // fourth gets a new tree. Every level has its own, as an outer part is still being built while
    // inner ones come and go.
    if (!tree || tree->memory.Allocated() > cWorthANewTree) {
        tree = std::make_unique<Tree_t>();
        tree->document.reset(xercesc::DOMImplementation::getImplementation()->createDocument(
            nullptr, u"parts", nullptr, &tree->memory));
    }
    setDocument(tree->document.get());
    fCurrentParent = fCurrentNode = tree->document->getDocumentElement();
}

void PartParser_t::LeaveParts(std::size_t remaining) {
    if (mOpen.size() > remaining) {
        // Each entry holds the state from before its part, so the outermost one to be left is
        // enough to undo all those within it.
        const OpenPart_t& outermost = mOpen[remaining];
        setDocument(outermost.document);
        fCurrentParent = outermost.parent;
        fCurrentNode = outermost.node;
        mOpen.resize(remaining);
    }
}

}  // namespace xml
