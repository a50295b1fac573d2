import { listJobs } from '../lists/jobs/index.ts';
import { serveJobs } from '../store-sync/jobs.ts';

serveJobs(self, listJobs);
