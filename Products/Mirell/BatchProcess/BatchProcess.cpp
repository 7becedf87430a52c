void JoinBatchProcess() { }
