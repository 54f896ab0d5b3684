#pragma once

#include "ART/engine/result_buffer.h"
#include "ART/job/interfaces.h"
#include "THR/cancel.h"

namespace art {

// Calculates the legs of a job on the calling thread, and writes them into the job's route. It may
// also move the job's waypoints.
//
// The router hears only of the progress: the final report is the caller's. Returning means that the
// route is finished. Otherwise it throws
// - glo::Terminate_t when it was cancelled,
// - RouteAborted_t with a reason when there is nothing to calculate with,
// - fil::MediaUnavailable_t when the medium of the product is gone,
// - any other exception for an error.
//
// `cancelled` is the one test for the whole job, and must stay true once it was.
//
// The buffer is only lent, and may serve the next job.
using RouteBuilder_t = void(RouteJob_t& job, AutoRouterImplIntf_t& router, ResultBuffer_t& buffer,
                            const thr::CancelRequested_t& cancelled);

// The builder that uses the maps of the job's product.
RouteBuilder_t BuildRoute;

}  // namespace art
