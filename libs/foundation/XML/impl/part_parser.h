#pragma once

#include <memory>
#include <vector>
#include <xercesc/framework/MemoryManager.hpp>

#include "XML/impl/dom_ls.h"
#include "XML/impl/limited_parser.h"
#include "XML/part.h"

namespace thr {
class CancelRequested_t;
}

namespace xml {

// Counts what a tree takes.
class TreeMemory_t : public xercesc::MemoryManager {
public:
    xercesc::MemoryManager* getExceptionMemoryManager() override;
    void* allocate(XMLSize_t size) override;
    void deallocate(void* memory) override;

    XMLSize_t Allocated() const { return mAllocated; }  // also what was given back

private:
    XMLSize_t mAllocated = 0;
};

// Builds the trees of parts in documents of their own, and hands them over.
//
// The parser library adds each node to its current parent, with memory of its current document.
// Both are changed for as long as a part lasts.
class PartParser_t : public LimitedParser_t {
public:
    // Root and cancel test may be null, for a document without parts. A cancel throws
    // glo::Terminate_t.
    PartParser_t(const Part_t* root, const thr::CancelRequested_t* cancelled)
        : mRoot(root), mCancelled(cancelled) {}
    ~PartParser_t() override { LeaveParts(0); }

    xercesc::DOMDocument* parse(const xercesc::DOMLSInput* input) override;

private:
    // A document that gathers the trees of parts, until it is worth a new one.
    struct Tree_t {
        TreeMemory_t memory;
        Released_t<xercesc::DOMDocument> document;
    };
    struct OpenPart_t {
        const Part_t* part;
        int depth;
        // Where the parser goes on after the part.
        xercesc::DOMDocument* document;
        xercesc::DOMNode* parent;
        xercesc::DOMNode* node;
    };

    void startElement(const xercesc::XMLElementDecl& declaration, unsigned int nameSpace,
                      const XMLCh* prefix, const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes,
                      XMLSize_t attributeCount, bool isEmpty, bool isRoot) override;
    void endElement(const xercesc::XMLElementDecl& declaration, unsigned int nameSpace, bool isRoot,
                    const XMLCh* prefix) override;

    const Part_t* PartNamed(const XMLCh* name, unsigned int nameSpace, bool isRoot);
    void EnterPart(const Part_t& part);
    void LeaveParts(std::size_t remaining);

    const Part_t* mRoot;
    const thr::CancelRequested_t* mCancelled;
    unsigned int mNameSpace = 0;  // of the root, by the parser's number for it
    std::vector<OpenPart_t> mOpen;
    std::vector<std::unique_ptr<Tree_t>> mTrees;  // for each depth of parts within parts
};

}  // namespace xml
